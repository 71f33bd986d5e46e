// Runs the backend and the level server for ./play --backend. Options: --port N --data FOLDER
#include <csignal>
#include <cstdio>
#include <filesystem>

#include "backend/http_server.h"
#include "engine/app/app.h"
#include "engine/app/command_line.h"
#include "engine/app/content.h"
#include "engine/base/state.h"
#include "engine/system/files.h"
#include "platform/service_settings.h"

namespace {

struct Options {
  int port = 8080;
  std::string data;
  bool debug = false;
};

/// Starts the server, and prints how to connect to it. It reads its keys from the game's default data folder,
/// so that it uses the same keys as the game.
std::unique_ptr<Served::HttpServer> StartServer(const Options& options) {
  const Engine::State state;  // only needed to start: the server answers calls without the engine's state
  if (Engine::Files::OpenProfile("Pufflewick", "backend") != Engine::Files::ProfileResult::Opened)
    throw std::runtime_error("can't open the game's data folder");
  Engine::App::SetDebugBuild(options.debug);
  Engine::OpenContent();
  const std::string folder = options.data.empty() ? Engine::Files::SharedFolder() : options.data;
  std::filesystem::create_directories(folder);

  auto backend = Platform::EmbeddedBackend::Options::For(folder);
  auto levels = Platform::EmbeddedLevelServer::Options::For(folder);
  // Robots also report the levels that they play. Their clock doesn't show the real time, so a server with
  // --debug accepts reports with any time.
  levels.checksTimeOfReports = !options.debug;
  auto server = std::make_unique<Served::HttpServer>(options.port, std::move(backend), std::move(levels));
  std::printf("Listening on %s with the data in %s.\n", server->Address().c_str(), folder.c_str());
  std::printf("To connect ./dev journey, or a game with --data, also set PUFFLEWICK_SETTINGS=%s/%s\n",
              Engine::Files::SharedFolder().c_str(),
              std::string(Platform::ServiceSettings::fileName).c_str());
  std::fflush(stdout);
  return server;
}

}  // namespace

int main(int count, char** words) {
  Options options;
  if (!Engine::ReadCommandLine(
          {Engine::MakeOption("--port", "N", "the port, by default 8080. 0 chooses a free one", options.port),
           Engine::MakeOption("--data", "FOLDER",
                              "keeps its databases in this folder. By default, it uses those of the game",
                              options.data),
           Engine::MakeOption("--debug", "allows cheats, and accepts level reports with any time",
                              options.debug)},
          count, words))
    return 2;

  // Block the signals before there are other threads, so that sigwait gets them.
  sigset_t signalsToStop;
  sigemptyset(&signalsToStop);
  sigaddset(&signalsToStop, SIGINT);
  sigaddset(&signalsToStop, SIGTERM);
  pthread_sigmask(SIG_BLOCK, &signalsToStop, nullptr);
  try {
    if (options.port < 0 || options.port > 65535) throw std::runtime_error("--port must be from 0 to 65535");
    const auto server = StartServer(options);
    int signal = 0;
    sigwait(&signalsToStop, &signal);  // meanwhile, the server answers calls on threads of its own
    return 0;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
