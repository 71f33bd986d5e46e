/*
 * Runs numbered calls on several threads and keeps going when one of them throws. Each thread
 * draws numbers from a shared atomic counter and makes its calls through CollectFrom, which hands
 * the text of an exception to Add. Add splits it into messages under a lock, as several threads
 * may fail at once. ThrowIfAny later joins the sorted messages into one exception.
 */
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
  for (std::string line; std::getline(lines, line);) messages.push_back(line);
}

void Mistakes::ThrowIfAny() const {
  if (!Any()) return;
  std::string text;
  for (const std::string& line : Sorted()) text += line + '\n';
  throw std::runtime_error(text);
}

void Mistakes::CollectFrom(const std::function<void()>& call) {
  try {
    call();
  } catch (const std::exception& mistake) {
    Add(mistake.what());
  }
}

std::vector<std::string> Mistakes::Sorted() const {
  std::set<std::tuple<std::string, int, std::string>> byPlace;  // file, line, the whole message
  for (const std::string& message : messages) {
    const std::size_t fileEnd = std::min(message.find(':'), message.size());
    const int line = fileEnd < message.size() ? std::atoi(message.c_str() + fileEnd + 1) : 0;
    byPlace.emplace(message.substr(0, fileEnd), line, message);
  }
  std::vector<std::string> sorted;
  for (const auto& [file, line, message] : byPlace) sorted.push_back(message);
  return sorted;
}

/// The calling thread works, too. Each thread takes the next number as soon as it is free.
void RunInParallel(std::size_t count, Mistakes& mistakes, const std::function<void(std::size_t)>& work) {
  std::atomic<std::size_t> next = 0;
  auto runNextCalls = [&] {
    for (std::size_t i = next++; i < count; i = next++) mistakes.CollectFrom([&] { work(i); });
  };
  // Declared after the counter and the lambda, so it is destroyed before them: its destructor
  // waits for the threads, which use both.
  std::vector<std::jthread> otherThreads;
  const std::size_t cores = std::max(1u, std::thread::hardware_concurrency());
  // Starts at 1 because the calling thread is a worker too: 8 cores and 3 calls make 2 more
  // threads.
  for (std::size_t i = 1; i < std::min(cores, count); ++i) otherThreads.emplace_back(runNextCalls);
  runNextCalls();
}

}  // namespace Pack
