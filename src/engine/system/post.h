// Worker threads, and calls from them back to the main thread.
#pragma once
#include <functional>
#include <thread>

namespace Engine {

/// Runs the call in step 1 of a later frame, in order of arrival; never when the engine has ended meanwhile.
/// For the main thread and for workers.
void Post(std::function<void()> call);
/// The same when frames have lasted so many seconds; time in the background doesn't count. Main thread only.
void PostAfter(double seconds, std::function<void()> call);

/// A thread that may Post, write to the log, and use files, sockets, cryptography and the clocks that allow
/// it. All other parts of the engine belong to the main thread.
std::thread StartWorker(std::function<void()> work);

/// For the frame: step 1.
void RunPosted(double frameSeconds = 0);

}  // namespace Engine
