/*
 * Reads a whole file as binary in one go; a failed open surfaces at the read, an empty file
 * succeeds.
 */
#include "pack/read_file.h"

#include <filesystem>
#include <fstream>
#include <stdexcept>

namespace Pack {

std::string ReadFile(const std::string& file) {
  std::ifstream in(file, std::ios::binary);
  std::string bytes(in ? std::filesystem::file_size(file) : 0, '\0');
  if (!in.read(bytes.data(), std::streamsize(bytes.size())))
    throw std::runtime_error(file + ": can't be read");
  return bytes;
}

}  // namespace Pack
