// Runs work on all cores, and collects the mistakes that it finds in the content.
#pragma once
#include <functional>
#include <mutex>
#include <string>
#include <vector>

namespace Pack {

/// Collects the mistakes of a run, to report all at once. May be used from any thread.
class Mistakes {
 public:
  void Add(const std::string& text);
  /// Runs the call. If it throws, adds each line of the exception's text as a mistake.
  void CollectFrom(const std::function<void()>& call);
  bool Any() const { return !messages.empty(); }
  /// If there are mistakes, throws one exception that lists them all.
  void ThrowIfAny() const;
  /// Returns the mistakes sorted by file and line, without duplicates.
  std::vector<std::string> Sorted() const;

 private:
  std::mutex mutex;
  std::vector<std::string> messages;
};

/// Calls work(0) to work(count - 1) on all cores, the lowest numbers first. If a call throws, adds the error
/// to `mistakes` and continues.
void RunInParallel(std::size_t count, Mistakes& mistakes, const std::function<void(std::size_t)>& work);

}  // namespace Pack
