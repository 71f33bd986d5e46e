// A whole program in a window, and what the system does to it.
#include <SDL2/SDL.h>
#include <gtest/gtest.h>

#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <thread>

#include "engine/app/app.h"
#include "engine/app/content.h"
#include "engine/app/run.h"
#include "engine/base/state.h"
#include "engine/render/sprite.h"
#include "engine/scene/frame.h"
#include "engine/scene/world.h"

namespace Engine {
namespace {

// Collects one word and a space for each event, in order of arrival, so a single string comparison
// checks both what was reported and when. The test clears it for each case, since all four
// programs run in this process.
std::string eventLog;
// Keeps the threads that a WindowWitness starts, so that the test can join them after the program
// has ended. Destroying a std::thread that is still joinable would terminate the process.
std::vector<std::thread> helperThreads;

// SDL copies the event into its queue, so the local variable may go out of scope, and SDL allows
// this call from other threads too.
void SendWindowEvent(Uint8 what) {
  SDL_Event event{};
  event.type = SDL_WINDOWEVENT;
  event.window.event = what;
  SDL_PushEvent(&event);
}

/// Minimises the window, restores it, and then calls `end`, which ends the program.
struct WindowWitness : Behaviour {
  static void Describe(Description<WindowWitness>& d) { d.Base<Behaviour>(); }
  void Created() override {
    App::OnPause().Add(Listen<&WindowWitness::Paused>(this));
    App::OnFocus().Add(Listen<&WindowWitness::Focused>(this));
    App::OnQuit().Add(Listen<&WindowWitness::Quit>(this));
  }
  void Update() override {
    if (++frames == 3) {
      SendWindowEvent(SDL_WINDOWEVENT_FOCUS_LOST);
      SendWindowEvent(SDL_WINDOWEVENT_MINIMIZED);
      // The wake-up comes from a thread, so it doesn't depend on Update being called while the
      // window is minimised.
      helperThreads.emplace_back([] {
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
        SendWindowEvent(SDL_WINDOWEVENT_RESTORED);
        SendWindowEvent(SDL_WINDOWEVENT_FOCUS_GAINED);
      });
    }
    // With == the program is asked to end just once, even if more frames follow.
    if (frames == 6) end();
  }
  void Destroyed() override { eventLog += "gone "; }
  void Focused(bool focused) { eventLog += focused ? "focus " : "unfocus "; }
  void Quit() { eventLog += App::Quitting() ? "quit " : "quit too early "; }
  void Paused(bool paused) {
    eventLog += paused ? "pause " : "back ";
    if (paused) time = Frame::Time();
    // The comparison is exact: if frame time moves at all between pause and return, the log gets
    // words that the test doesn't expect.
    if (!paused && Frame::Time() != time) eventLog += "with time ";
  }

  int frames = 0;
  double time = 0;
  // Static, because the world creates the WindowWitness and the test has no object to hand it to.
  // It must be set before the program runs.
  static void (*end)();
};
void (*WindowWitness::end)() = nullptr;

// WindowWitness minimises the window, restores it, and then ends the program in one of these four ways. It
// logs what the program reports: "back" is the end of a pause, and "gone" is the end of the WindowWitness
// itself.
TEST(Program, ReportsLostFocusPausesAndItsEndInOrder) {
  const std::string home = std::filesystem::temp_directory_path() / ("home-" + std::to_string(getpid()));
  setenv("XDG_DATA_HOME", home.c_str(), 1);
  setenv("SDL_AUDIODRIVER", "dummy", 1);
  SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "offscreen", SDL_HINT_OVERRIDE);
  const struct {
    const char* name;
    // These functions capture nothing, so they convert to plain pointers. Two of them raise real
    // signals, whose default action would end the test process if nothing handled them.
    void (*end)();
  } cases[] = {{"closed",
                [] {
                  SDL_Event event{};
                  event.type = SDL_QUIT;
                  SDL_PushEvent(&event);
                }},
               {"SIGTERM", [] { std::raise(SIGTERM); }},
               {"SIGINT", [] { std::raise(SIGINT); }},
               {"from inside", [] { App::Quit(); }}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    WindowWitness::end = c.end;
    eventLog.clear();
    const Program program{.name = "Test",
                          .icon = "start/icon",
                          .firstScene = "Gallery",
                          .bundle = "gallery",
                          .options = {{"--witness", "", "", [](auto&) {
                                         // Runs inside Engine::Run, which gives control back to
                                         // the test only when the program is over.
                                         World& world = World::Current();
                                         SceneObject& object = world.Make("W");
                                         object.Add<WindowWitness>();
                                         world.KeepForever(object);
                                       }}}};
    const char* words[] = {"test", "--size", "270x480", "--witness"};
    EXPECT_EQ(Engine::Run(program, 4, words), 0);
    for (auto& thread : helperThreads) thread.join();  // they have restored the window
    // A joined thread can't be joined again, so the next case must start with an empty list.
    helperThreads.clear();
    if (eventLog.starts_with("focus ")) eventLog.erase(0, 6);  // some versions of SDL begin with it
    // Frame 3 leads to "unfocus pause", the thread to "back focus", and frame 6 to the rest. No
    // window event asks for the second "pause": it is part of ending the program.
    EXPECT_EQ(eventLog, "unfocus pause back focus pause quit gone ");
  }
  std::filesystem::remove_all(home);
}

TEST(Program, HasAnIconWithCleanEdges) {
  const State state;
  OpenContent();
  const Bitmap icon = Load<Sprite>("start/icon")->Page().Unpacked();
  EXPECT_EQ(icon.width, icon.height) << "the icon must be square, or panels stretch it";
  EXPECT_GE(icon.width, 256);
  const Rgba outline{0x54, 0x30, 0x4a};
  int edge = 0;
  for (const Rgba& p : icon.pixels) {
    // Only pixels with an alpha from 100 to 200 count as the soft edge; the colour of fainter or
    // more solid ones isn't compared.
    const bool halfTransparent = p.a >= 100 && p.a <= 200;
    if (!halfTransparent) continue;
    ++edge;
    // Each channel may be off by at most 3: the outline's red is 0x54 = 84, so 81 to 87 pass.
    EXPECT_TRUE(std::abs(p.r - outline.r) < 4 && std::abs(p.g - outline.g) < 4 &&
                std::abs(p.b - outline.b) < 4)
        << "the soft edge must have the colour of the outline, or a fringe shows around the icon";
  }
  // Without this, an icon with hard edges would pass, as the loop would have nothing to compare.
  EXPECT_GT(edge, 100) << "the icon must have a soft edge";
}

TEST(Program, ChecksContentEvenWithoutOpenGL) {
  // In this style the child process starts the test program afresh instead of continuing from a
  // fork.
  GTEST_FLAG_SET(death_test_style, "threadsafe");  // this process may have loaded a driver already
  // Runs only in the child process, so neither the changed environment nor the exit reaches the
  // other tests.
  const auto checkAssets = [] {
    setenv("__EGL_VENDOR_LIBRARY_FILENAMES", "", 1);  // no driver, and so no OpenGL
    const char* words[] = {"test", "--check", "assets"};
    std::exit(Engine::Run({.name = "Test", .firstScene = ""}, 3, words));
  };
  // The text is searched for in what the child writes to stderr, so both the message and exit code
  // 0 are required.
  EXPECT_EXIT(checkAssets(), testing::ExitedWithCode(0), "can't check the shaders: ");
}

}  // namespace
}  // namespace Engine
