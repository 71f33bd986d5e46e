#include "platform/social/embedded_social.h"

#include <algorithm>
#include <nlohmann/json.hpp>

#include "engine/system/clock.h"
#include "engine/system/device.h"
#include "engine/system/file_turn.h"
#include "engine/system/files.h"
#include "engine/system/http.h"
#include "engine/system/settings.h"
#include "platform/backend/friend_calls.h"
#include "platform/backend/signatures.h"
#include "platform/faults.h"
#include "platform/later.h"
#include "platform/prompt.h"

namespace Platform {

namespace {
// These settings store the user and the end time of the session. The token isn't stored: after a restart, a
// new one is made from these two.
constexpr const char* sessionUserKey = "Social/UserId";
constexpr const char* sessionEndKey = "Social/ExpirationTime";
constexpr std::chrono::milliseconds tokenLifetime = std::chrono::days(60);

constexpr std::int64_t secondsBetweenCollecting = 3 * 60 * 60;
constexpr int timesCollecting = 6;
constexpr std::int64_t secondsUntilOnlineAgain = 30;

bool IsNetworkThere() { return Engine::Device::Network() != Engine::Reachability::None; }

Prompt::Item ItemFor(const SocialPerson& person, bool picked) {
  return {.id = person.id, .title = person.name, .picture = person.picture, .picked = picked};
}

/// `path` looks like "/REQUEST_USER". Returns the request's id, or nothing if the request isn't for this
/// user.
std::optional<std::string> OwnRequestId(const std::string& path, const std::string& userId) {
  const std::string end = '_' + userId;
  if (!path.starts_with('/') || !path.ends_with(end)) return {};
  return path.substr(1, path.size() - end.size() - 1);
}
}  // namespace

std::unique_ptr<ISocial> ISocial::Embedded() { return std::make_unique<EmbeddedSocial>(); }

EmbeddedSocial* EmbeddedSocial::Current() { return dynamic_cast<EmbeddedSocial*>(&Provided<ISocial>::Get()); }

EmbeddedSocial::EmbeddedSocial() {
  const std::string userId = Engine::Settings::Text(sessionUserKey);
  const std::int64_t end = Engine::Settings::Int(sessionEndKey);
  if (!userId.empty() && end > Engine::Clock::ServerUtcMilliseconds())
    token = {.tokenString = SignSocialToken(userId, end / 1000), .userId = userId, .expirationTime = end};
}

SocialGraph& EmbeddedSocial::People() {
  if (people) return *people;
  const Engine::FileTurn turn(Engine::Files::SharedFolder() + "/social.db.lock");
  try {
    people = std::make_unique<SocialGraph>();
  } catch (const Engine::DatabaseDamaged& fault) {  // replace the file: only names and requests are lost
    Engine::Log::Warning(fault.what());
    SocialGraph::Forget();
    people = std::make_unique<SocialGraph>();
  }
  return *people;
}

void EmbeddedSocial::Initialize(const std::string&, Engine::Answer<> then) {
  Later(this, 0, [this, then]() mutable {
    initialized = true;
    then();
  });
}

void EmbeddedSocial::ActivateApp() { LetCharactersAnswer(); }

// ---- the session

void EmbeddedSocial::SetCurrentToken(std::optional<SocialToken> newToken) {
  token = std::move(newToken);
  Engine::Settings::SetText(sessionUserKey, LoggedInUser().value_or(""));
  Engine::Settings::SetInt(sessionEndKey, token ? token->expirationTime : 0);
}

std::optional<std::string> EmbeddedSocial::LoggedInUser() const {
  if (!token) return {};
  return ReadSocialToken(token->tokenString, Engine::Clock::ServerUtcMilliseconds() / 1000);
}

void EmbeddedSocial::IssueToken(const std::string& userId, std::vector<std::string> permissions) {
  const std::int64_t now = Engine::Clock::ServerUtcMilliseconds(), end = now + tokenLifetime.count();
  SetCurrentToken(SocialToken{.tokenString = SignSocialToken(userId, end / 1000),
                              .userId = userId,
                              .expirationTime = end,
                              .permissions = std::move(permissions),
                              .lastRefresh = now});
}

void EmbeddedSocial::LogIn(const std::vector<std::string>& permissions, Then then) {
  Prompt prompt{.kind = Prompt::Kind::Login,
                .pick = Prompt::Pick::One,
                .choices = {{"accept"}, {"cancel"}},
                .defaultChoice = "accept",
                .backChoice = "cancel"};
  try {
    for (const SocialPerson& profile : People().Profiles())
      prompt.items.push_back(ItemFor(profile, prompt.items.empty()));
  } catch (const Engine::DatabaseError& fault) {
    return Refuse(then, fault.what());
  }
  Prompts::Post(this, std::move(prompt), [this, permissions, then](const Prompt::Answer& answer) mutable {
    if (answer.choice != "accept" || answer.picked.empty()) return then({.cancelled = true});
    Serve(then, [this, permissions, id = answer.picked.front()]() -> SocialResult {
      for (const SocialPerson& profile : People().Profiles()) {
        if (profile.id != id) continue;
        People().Join(profile);
        IssueToken(id, permissions);
        return {};
      }
      return {.error = "unknown user"};
    });
  });
}

void EmbeddedSocial::RefreshToken(Then then) {
  ServeUser(then, [this](const std::string& userId) {
    IssueToken(userId, token->permissions);
    return SocialResult{};
  });
}

void EmbeddedSocial::Serve(Then then, std::function<SocialResult()> call) {
  const Fault fault = Faults::Of(Service::Social).Take();
  Later(this, fault.delay, [fault, then, call = std::move(call)]() mutable {
    SocialResult result{.error = "no connection"};
    if (IsNetworkThere() && fault.kind != Fault::Kind::Fails) {
      try {
        SocialResult answer = call();
        if (fault.kind == Fault::Kind::None) result = std::move(answer);
      } catch (const Engine::DatabaseError& error) {
        result.error = error.what();
      }
    }
    then(result);
  });
}

void EmbeddedSocial::Refuse(Then then, std::string error) {
  Later(this, 0, [then, error = std::move(error)]() mutable { then({.error = std::move(error)}); });
}

void EmbeddedSocial::ServeUser(Then then, std::function<SocialResult(const std::string&)> call) {
  Serve(then, [this, call = std::move(call)] {
    const auto userId = LoggedInUser();
    return userId ? call(*userId) : SocialResult{.error = "not logged in"};
  });
}

// ---- requests

void EmbeddedSocial::GetAppLink(Engine::Answer<const std::string&> then) {
  Later(this, 0, [this, then]() mutable {
    std::string url = std::exchange(appLink, {}), ids;
    if (const auto userId = LoggedInUser(); url.empty() && userId && IsNetworkThere()) {
      try {
        for (const std::string& id : People().Offer(*userId)) ids += (ids.empty() ? "" : ",") + id;
      } catch (const Engine::DatabaseError& fault) {
        Engine::Log::Warning(fault.what());
      }
      if (!ids.empty())
        url = "pufflewick://authorize#target_url=" +
              Engine::EscapeForAddress("https://friends.invalid/?request_ids=" + ids);
    }
    then(url);
  });
}

void EmbeddedSocial::SendRequest(const SocialRequest& request, Then then) {
  const auto sender = LoggedInUser();
  if (!sender) return Refuse(then, "not logged in");
  Prompt prompt{.kind = Prompt::Kind::Request,
                .title = request.title,
                .text = request.message == request.title ? "" : request.message,
                .pick = Prompt::Pick::Many,
                .choices = {{"send"}, {"cancel"}},
                .defaultChoice = "send",
                .backChoice = "cancel"};
  try {
    for (const SocialPerson& person : People().FriendsOf(*sender))
      if (!std::ranges::count(request.excludeIds, person.id)) prompt.items.push_back(ItemFor(person, true));
  } catch (const Engine::DatabaseError& fault) {
    return Refuse(then, fault.what());
  }
  Prompts::Post(this, std::move(prompt),
                [this, data = request.data, then](const Prompt::Answer& answer) mutable {
                  if (answer.choice != "send" || answer.picked.empty()) return then({.cancelled = true});
                  ServeUser(then, [this, data, receivers = answer.picked](const std::string& userId) {
                    SocialResult result{.dictionary = {{"request", People().Send(userId, receivers, data)}},
                                        .list = receivers};
                    LetCharactersAnswer();
                    return result;
                  });
                });
}

void EmbeddedSocial::Graph(const std::string& path, Method method, Then then) {
  ServeUser(then, [this, path, method](const std::string& userId) {
    if (method == Method::Get) return Get(userId, path);
    const auto id = OwnRequestId(path, userId);
    return id && People().Delete(*id, userId) ? SocialResult{} : SocialResult{.error = "no such request"};
  });
}

SocialResult EmbeddedSocial::Get(const std::string& userId, const std::string& path) {
  if (path == "/me?fields=first_name") {
    if (const auto me = People().Find(userId)) return {.dictionary = {{"first_name", me->name}}};
  } else if (const auto id = OwnRequestId(path, userId)) {
    if (const auto request = People().FindRequest(*id, userId))
      return {.dictionary = {{"data", request->data}, {"from.id", request->sender}}};
  } else if (const auto slash = path.find('/', 1); slash != std::string::npos) {
    const auto person = People().Find(path.substr(1, slash - 1));
    const std::string field = path.substr(slash + 1);
    if (person && field == "first_name") return {.list = {person->name}};
    if (person && field.starts_with("picture?"))
      return {.picture = Engine::Load<Engine::Sprite>(person->picture)};
  }
  return {.error = "nothing at this path"};
}

// ---- characters

void EmbeddedSocial::LetCharactersAnswer() {
  const auto userId = LoggedInUser();
  if (!userId) return;
  try {
    if (IsNetworkThere())
      for (const SocialGraph::Request& request : People().DueForCharacters(*userId))
        AnswerAsCharacter(request);
    if (const auto seconds = People().SecondsToNextAnswer(*userId))
      Later(this, static_cast<double>(*seconds > 0 ? *seconds : secondsUntilOnlineAgain),
            [this, timer = ++characterTimer] {
              if (timer == characterTimer) LetCharactersAnswer();
            });
  } catch (const Engine::DatabaseError& fault) {  // the next ActivateApp tries again
    Engine::Log::Warning(fault.what());
  }
}

/// Answers a request that the player has sent to a character. For this, it calls the backend just as a real
/// friend's game would.
void EmbeddedSocial::AnswerAsCharacter(const SocialGraph::Request& request) {
  Engine::Json data = Engine::Json::parse(request.data, nullptr, false);
  const auto character = People().Find(request.receiver);
  if (!data.is_object() || !character) return People().Close(request);
  const auto run = [&](const char* function, const Engine::Json& parameters) {
    RunAsFriend(character->id, function, parameters.dump());
  };

  const Engine::Json type = data["type"], playerId = data["pfId"];
  if (type == "ask_for_lives") {
    run("sendLives", {{"playfabIds", Engine::Json::array({playerId})}, {"facebookId", character->id}});
  } else if (type == "collection_event") {
    if (request.timesAnswered == 0)
      run("acceptCollectionEventInvite",
          {{"Invitor", {{"invitorPlayFabId", playerId}, {"invitorFacebookId", request.sender}}},
           {"FacebookId", character->id}});
    else
      run("submitCollectionEventItems", {{"CollectedItems", character->collects}});
    if (request.timesAnswered < timesCollecting)
      return People().Repeat(
          request, request.timesAnswered == 0 ? character->answerSeconds : secondsBetweenCollecting);
  }
  People().Close(request);
}

}  // namespace Platform
