// Checks that no service key or social token appears in a log, a report or a file that anyone can read.
#include <filesystem>
#include <sstream>

#include "engine/system/crypto.h"
#include "engine/system/files.h"
#include "game/debug/journey/rule.h"
#include "game/player/user_service/user_service.h"
#include "platform/service_settings.h"

namespace QIV::Debug {

namespace {
namespace Files = Engine::Files;
using SecretsByName = std::map<std::string, std::string>;
constexpr std::size_t shortestSecret = 16;  // shorter settings are ids, not secrets

struct SecretSearch {
  int startNumber = 0;  // the value of Robot::StartNumber() at the last search
};

/// Returns the player's social token and the keys in the service settings.
SecretsByName KnownSecrets() {
  SecretsByName secrets{{"social token", Backend::UserService::Instance().FacebookToken.tokenString}};
  const std::string settings = Files::SharedFolder() + '/' + std::string(Platform::ServiceSettings::fileName);
  std::istringstream lines(Files::Read(settings).value_or(""));  // each line is "name=value"
  for (std::string name, value; std::getline(lines, name, '=') && std::getline(lines, value);)
    secrets[name] = value;
  std::erase_if(secrets, [](const auto& secret) { return secret.second.size() < shortestSecret; });
  return secrets;
}

/// Also finds the secret inside Base64 text. Base64 encodes groups of three bytes, so the secret has three
/// encodings, depending on where it begins in its first group.
bool HoldsSecret(std::string_view bytes, std::string_view secret) {
  if (bytes.find(secret) != bytes.npos) return true;
  for (std::size_t shift = 0; shift < 3; ++shift) {
    const std::string_view wholeGroups = secret.substr(shift, (secret.size() - shift) / 3 * 3);
    if (bytes.find(Engine::Crypto::ToBase64(wholeGroups)) != bytes.npos) return true;
  }
  return false;
}

/// Runs once per start of the game. Also searches the log of the previous run.
void SearchForSecrets(Robot& robot) {
  int& lastSearch = robot.DeviceMemory<SecretSearch>().startNumber;
  if (!Sight::GameIsLoaded() || lastSearch == robot.StartNumber()) return;
  lastSearch = robot.StartNumber();
  const SecretsByName secrets = KnownSecrets();
  for (const auto& file : std::filesystem::recursive_directory_iterator(Files::DataFolder())) {
    const std::string bytes = Files::Read(file.path()).value_or("");
    for (const auto& [name, secret] : secrets)
      if (HoldsSecret(bytes, secret))
        robot.Fail("the secret " + name + " is readable in " + file.path().filename().string());
  }
}

const Check secretsCheck("secrets", SearchForSecrets);
}  // namespace

}  // namespace QIV::Debug
