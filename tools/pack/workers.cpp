#include "pack/workers.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <exception>
#include <set>
#include <sstream>
#include <stdexcept>
#include <thread>
#include <tuple>

namespace Pack {

void Mistakes::Add(const std::string& text) {
  const std::lock_guard lock(mutex);
  std::istringstream lines(text);
  for (std::string line; std::getline(lines, line);) all.push_back(line);
}

void Mistakes::ThrowIfAny() const {
  if (!Any()) return;
  std::string text;
  for (const std::string& line : Sorted()) text += line + '\n';
  throw std::runtime_error(text);
}

void Mistakes::Try(const std::function<void()>& call) {
  try {
    call();
  } catch (const std::exception& mistake) {
    Add(mistake.what());
  }
}

std::vector<std::string> Mistakes::Sorted() const {
  std::set<std::tuple<std::string, int, std::string>> sorted;  // file, line, the whole text
  for (const std::string& text : all) {
    const std::size_t end = std::min(text.find(':'), text.size());
    sorted.emplace(text.substr(0, end), end < text.size() ? std::atoi(text.c_str() + end + 1) : 0, text);
  }
  std::vector<std::string> texts;
  for (const auto& [file, line, text] : sorted) texts.push_back(text);
  return texts;
}

void SideBySide(std::size_t count, Mistakes& mistakes, const std::function<void(std::size_t)>& work) {
  std::atomic<std::size_t> next = 0;
  auto take = [&] {
    for (std::size_t i = next++; i < count; i = next++) mistakes.Try([&] { work(i); });
  };
  std::vector<std::jthread> others;
  const std::size_t cores = std::max(1u, std::thread::hardware_concurrency());
  for (std::size_t i = 1; i < std::min(cores, count); ++i) others.emplace_back(take);
  take();
}

}  // namespace Pack
