#include "engine/app/run.h"

#include <csignal>
#include <cstdio>
#include <optional>

#include "engine/app/app.h"
#include "engine/app/pace.h"
#include "engine/app/step_frame.h"
#include "engine/app/window.h"
#include "engine/assets/bundle.h"
#include "engine/audio/audio.h"
#include "engine/base/debug_build.h"
#include "engine/base/random.h"
#include "engine/base/state.h"
#include "engine/input/input_script.h"
#include "engine/render/bitmap.h"
#include "engine/render/screen.h"
#include "engine/scene/scenes.h"
#include "engine/scene/template.h"
#include "engine/scene/world.h"
#include "engine/system/files.h"

namespace Engine {

namespace {

volatile std::sig_atomic_t askedToEnd = 0;  // by the system

void TakeSignal(int signal) {
  askedToEnd = 1;
  std::signal(signal, SIG_DFL);  // the second one ends a program that hangs
}

struct Settings {
  bool headless = false, offscreen = false, debug = false;
  int frames = 0, seed = 0;
  double frameLength = 0;
  std::string profile, script, record, show, shot, size;
  int width = 0, height = 0;

  std::vector<Option> Options() {
    return {
        Takes("--profile", "NAME", "plays as another player, with files of his own", profile),
        Takes("--size", "1080x1920", "of the picture, in pixels", size),
        Takes("--show", "PATH", "one template or scene alone", show),
        Takes("--shot", "FILE.png", "ends with a picture, without a window", shot),
        Takes("--headless", "no pictures, and time as fast as it goes", headless),
        Takes("--offscreen", "pictures without a window", offscreen),
        Takes("--frames", "COUNT", "ends after so many", frames),
        Takes("--dt", "SECONDS", "gives every frame this length", frameLength),
        Takes("--seed", "NUMBER", "the same chances every time", seed),
        Takes("--script", "FILE", "touches and keys from a file", script),
        Takes("--record", "FILE", "writes such a file", record),
        Takes("--debug", "tools for developers: F1 opens the object viewer", debug),
    };
  }
};

}  // namespace
}  // namespace Engine
