// Work side by side on all cores, and the mistakes it meets.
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
  /// What the call throws is a mistake, or one for each line of its text.
  void Try(const std::function<void()>& call);
  bool Any() const { return !all.empty(); }
  /// Passes them on to the caller.
  void ThrowIfAny() const;
  /// Each once, in order of their files.
  std::vector<std::string> Sorted() const;

 private:
  std::mutex mutex;
  std::vector<std::string> all;
};

/// work(0) to work(count - 1), the first ones first. A mistake of one doesn't stop the others.
void SideBySide(std::size_t count, Mistakes& mistakes, const std::function<void(std::size_t)>& work);

}  // namespace Pack
