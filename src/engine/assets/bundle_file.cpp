/*
 * Turns the bytes of a bundle into entries that can be looked up by path and kind, and packs
 * assets into such bytes. Both Open functions, one mapping a file and one taking over a vector,
 * run ReadTable and return an object only if it accepts the table. Entries are views into these
 * bytes, not copies, so the bytes must stay in place until the BundleFile is destroyed. On the
 * other side, BundleWriter collects pieces with Add, Pack sorts them and lays them out, and Write
 * stores the result. Reader and writer share Header, Record and SortKey, so changing one of these
 * changes the format for both.
 */
#include "engine/assets/bundle_file.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <tuple>

namespace Engine {

namespace {

constexpr char magic[8] = {'P', 'u', 'f', 'f', 'l', 'e', 's', '\n'};
// ReadTable accepts this number alone, so it must change whenever the layout or the sort order
// does.
constexpr std::uint32_t version = 1;
constexpr std::size_t alignment = 64;

struct Header {
  char magic[8];
  std::uint32_t version, entryCount;
  std::uint64_t size;       // of the whole file
  std::uint64_t namesSize;  // the names follow the records
};
struct Record {
  std::uint64_t start, size;
  std::uint32_t kind;
  // Offsets and lengths in the file's block of names.
  std::uint32_t pathStart, pathLength, sourceStart, sourceLength;
  // Takes the place of padding at the end of the 40 bytes. Pack zeroes it, so no stray bytes get
  // into the file.
  std::uint32_t unused;
};
static_assert(sizeof(Header) == 32 && sizeof(Record) == 40);

// Rounds up to a multiple of 64: 64 stays 64, while 65 gives (65 + 63) / 64 * 64 = 128.
std::size_t AlignUp(std::size_t size) { return (size + alignment - 1) / alignment * alignment; }

// Pack sorts by this key and Find searches by it, so both must keep using the same one. It holds
// views, so the strings must outlive it.
auto SortKey(std::string_view path, AssetKind kind, std::string_view source) {
  return std::tuple(path, std::uint32_t(kind), source);
}

}  // namespace

std::string_view BundleEntry::Extension() const {
  const std::size_t point = source.rfind('.');
  return point == source.npos ? std::string_view() : source.substr(point + 1);
}

std::unique_ptr<BundleFile> BundleFile::Open(const std::string& file, std::string* fault) {
  std::string reason;
  std::unique_ptr<BundleFile> bundle;
  const int handle = open(file.c_str(), O_RDONLY | O_CLOEXEC);
  struct stat info {};
  if (handle < 0 || fstat(handle, &info) != 0) {
    // Read before the call of close below, which may change errno.
    reason = std::strerror(errno);
  } else if (info.st_size < off_t(sizeof(Header))) {
    reason = "too short for a bundle";
  } else {
    void* mapped = mmap(nullptr, std::size_t(info.st_size), PROT_READ, MAP_PRIVATE, handle, 0);
    if (mapped == MAP_FAILED) {
      reason = std::strerror(errno);
    } else {
      // From here on the object owns the mapping, so the reset after a failed ReadTable also
      // unmaps it.
      bundle.reset(new BundleFile(static_cast<const std::byte*>(mapped), std::size_t(info.st_size)));
      if (!bundle->ReadTable(reason)) bundle.reset();
    }
  }
  // The mapping stays valid without the handle.
  if (handle >= 0) close(handle);
  if (!bundle && fault) *fault = file + ": " + reason;
  return bundle;
}

std::unique_ptr<BundleFile> BundleFile::Open(std::vector<std::byte> packed) {
  if (packed.size() < sizeof(Header)) return nullptr;
  std::unique_ptr<BundleFile> bundle(new BundleFile(packed.data(), packed.size()));
  // Moving a vector keeps its buffer, so `start` still points at the bytes. That `packed` isn't
  // empty also tells the destructor to unmap nothing.
  bundle->packed = std::move(packed);
  std::string fault;
  return bundle->ReadTable(fault) ? std::move(bundle) : nullptr;
}

BundleFile::~BundleFile() {
  if (packed.empty()) munmap(const_cast<std::byte*>(start), size);
}

void BundleFile::ReleasePages() const {
  // A packed bundle is left alone, as its bytes have no file to be read from again.
  if (packed.empty()) madvise(const_cast<std::byte*>(start), size, MADV_DONTNEED);
}

/// Reads the header and the table of entries. Returns false and sets `fault` if the file can't be used.
bool BundleFile::ReadTable(std::string& fault) {
  Header header;
  std::memcpy(&header, start, sizeof header);
  if (std::memcmp(header.magic, magic, sizeof magic) != 0) {
    fault = "not a bundle";
    return false;
  }
  if (header.version != version) {
    fault =
        "expected a bundle of version " + std::to_string(version) + ", got " + std::to_string(header.version);
    return false;
  }
  fault = "damaged";  // unless all checks below succeed
  const std::size_t spaceForTable = size - sizeof header;
  const std::size_t recordsSize = std::size_t(header.entryCount) * sizeof(Record);
  // Subtracts instead of adding, so that a huge size in the header can't wrap around and pass.
  if (header.size != size || recordsSize > spaceForTable || header.namesSize > spaceForTable - recordsSize)
    return false;
  const std::string_view names(reinterpret_cast<const char*>(start) + sizeof header + recordsSize,
                               header.namesSize);
  entries.reserve(header.entryCount);
  for (std::uint32_t i = 0; i < header.entryCount; ++i) {
    Record record;
    std::memcpy(&record, start + sizeof header + i * sizeof record, sizeof record);
    // The first test keeps `size - record.start` from wrapping around. A mapping starts on a page
    // boundary, so there a multiple of 64 in the file is also aligned in memory.
    if (record.start > size || record.size > size - record.start || record.start % alignment) return false;
    // substr throws when it starts past the end, but merely cuts off a length that is too long.
    if (record.pathStart > names.size() || record.sourceStart > names.size()) return false;
    entries.push_back({names.substr(record.pathStart, record.pathLength),
                       names.substr(record.sourceStart, record.sourceLength),
                       AssetKind(record.kind),
                       {start + record.start, record.size}});
  }
  fault.clear();
  return true;
}

const BundleEntry* BundleFile::Find(std::string_view path, AssetKind kind) const {
  // An empty source sorts before all others, so the search lands on the first entry of this path
  // and kind if there is one.
  auto found = std::lower_bound(entries.begin(), entries.end(), SortKey(path, kind, {}),
                                [](const BundleEntry& entry, const auto& wanted) {
                                  return SortKey(entry.path, entry.kind, entry.source) < wanted;
                                });
  return found != entries.end() && found->path == path && found->kind == kind ? &*found : nullptr;
}

void BundleWriter::Add(std::string path, std::string source, AssetKind kind, Bytes data) {
  pieces.push_back({std::move(path), std::move(source), kind, data});
}

std::vector<std::byte> BundleWriter::Pack() {
  std::sort(pieces.begin(), pieces.end(), [](const Piece& a, const Piece& b) {
    return SortKey(a.path, a.kind, a.source) < SortKey(b.path, b.kind, b.source);
  });
  std::string names;
  std::vector<Record> records;
  for (const Piece& piece : pieces) {
    Record record{};
    record.size = piece.data.size();
    record.kind = std::uint32_t(piece.kind);
    // The names are joined without separators. Path "ui/A" and source "A.tree" become
    // "ui/AA.tree", with the path at 0, length 4, and the source at 4, length 6.
    record.pathStart = std::uint32_t(names.size());
    record.pathLength = std::uint32_t(piece.path.size());
    names += piece.path;
    record.sourceStart = std::uint32_t(names.size());
    record.sourceLength = std::uint32_t(piece.source.size());
    names += piece.source;
    records.push_back(record);
  }
  // Two records and 10 bytes of names end at 32 + 80 + 10 = 122, so the first data starts at 128.
  // If it has 5 bytes, it ends at 133 and the next starts at 192.
  std::size_t end = sizeof(Header) + records.size() * sizeof(Record) + names.size();
  for (Record& record : records) {
    record.start = AlignUp(end);
    end = record.start + record.size;
  }
  Header header{{}, version, std::uint32_t(records.size()), end, names.size()};
  std::memcpy(header.magic, magic, sizeof magic);

  // Starts as zeros, which fill the gaps before aligned data.
  std::vector<std::byte> packed(end);
  auto writeAt = [&packed](std::size_t at, const void* data, std::size_t count) {
    // memcpy must not get a null pointer, which an empty vector or span may hold.
    if (count) std::memcpy(packed.data() + at, data, count);
  };
  writeAt(0, &header, sizeof header);
  writeAt(sizeof header, records.data(), records.size() * sizeof(Record));
  writeAt(sizeof header + records.size() * sizeof(Record), names.data(), names.size());
  for (std::size_t i = 0; i < pieces.size(); ++i)
    writeAt(records[i].start, pieces[i].data.data(), pieces[i].data.size());
  return packed;
}

bool BundleWriter::Write(const std::string& file) {
  const std::vector<std::byte> packed = Pack();
  static std::atomic<int> writeCount = 0;  // for a unique name, as several threads may write the same file
  const std::string temporaryFile =
      file + ".part" + std::to_string(getpid()) + '-' + std::to_string(writeCount++);
  std::FILE* out = std::fopen(temporaryFile.c_str(), "wb");
  if (!out) return false;
  bool isWritten = std::fwrite(packed.data(), 1, packed.size(), out) == packed.size();
  // Buffered bytes may fail to reach the file only here. fclose stands first so that it runs even
  // after a failed fwrite.
  isWritten = std::fclose(out) == 0 && isWritten;
  // Renaming replaces an older file in one step, so a reader opens either the old bundle or the
  // complete new one.
  isWritten = isWritten && std::rename(temporaryFile.c_str(), file.c_str()) == 0;
  if (!isWritten) std::remove(temporaryFile.c_str());
  return isWritten;
}

}  // namespace Engine
