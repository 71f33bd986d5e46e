// Worker threads, and calls from them back to the main thread.
#pragma once
#include <functional>
#include <thread>

namespace Engine {

/// Runs the call on the main thread at the start of a later frame, in order of arrival, unless the engine
/// ends first. May be called from the main thread and from workers.
void Post(std::function<void()> call);
/// Like Post, but after `seconds` of frame time, which doesn't include time in the background. Main thread
/// only.
void PostAfter(double seconds, std::function<void()> call);

/// Starts a thread that may Post, write to the log, and use files, sockets, cryptography and clocks. All
/// other parts of the engine belong to the main thread.
std::thread StartWorker(std::function<void()> work);

/// Called at the start of each frame: runs the posted calls.
void RunPosted(double frameSeconds = 0);

}  // namespace Engine
