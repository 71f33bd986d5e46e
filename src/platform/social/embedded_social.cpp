#include "platform/social/embedded_social.h"

#include <algorithm>
#include <nlohmann/json.hpp>

#include "engine/system/clock.h"
#include "engine/system/device.h"
#include "engine/system/file_lock.h"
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

// A friend who is a character of the game answers an invitation to a collection event several times: first
// by joining, then by adding collected items.
constexpr std::int64_t secondsBetweenCollecting = 3 * 60 * 60;
constexpr int maxCollectingAnswers = 6;
constexpr std::int64_t secondsBetweenOnlineChecks = 30;

bool IsOnline() { return Engine::Device::Network() != Engine::Reachability::None; }

Prompt::Item PromptItemFor(const SocialPerson& person, bool picked) {
  return {.id = person.id, .title = person.name, .picture = person.picture, .picked = picked};
}

/// `path` looks like "/REQUEST_USER". Returns the request's id, or nothing if the request isn't for this
/// user.
std::optional<std::string> RequestIdInPath(const std::string& path, const std::string& userId) {
  const std::string suffix = '_' + userId;
  if (!path.starts_with('/') || !path.ends_with(suffix)) return {};
  return path.substr(1, path.size() - suffix.size() - 1);
}
}  // namespace

std::unique_ptr<ISocial> ISocial::Embedded() { return std::make_unique<EmbeddedSocial>(); }

EmbeddedSocial* EmbeddedSocial::Current() { return dynamic_cast<EmbeddedSocial*>(&Provided<ISocial>::Get()); }

/// Continues the session of the last run, unless it has ended. Signs a new token for it, as tokens aren't
/// stored.
EmbeddedSocial::EmbeddedSocial() {
  const std::string userId = Engine::Settings::Text(sessionUserKey);
  const std::int64_t sessionEnd = Engine::Settings::Int(sessionEndKey);
  if (!userId.empty() && sessionEnd > Engine::Clock::ServerUtcMilliseconds())
    token = {.tokenString = SignSocialToken(userId, sessionEnd / 1000),
             .userId = userId,
             .expirationTime = sessionEnd};
}

SocialGraph& EmbeddedSocial::People() {
  if (people) return *people;
  const Engine::FileLock lock(Engine::Files::SharedFolder() + "/social.db.lock");
  try {
    people = std::make_unique<SocialGraph>();
  } catch (const Engine::DatabaseDamaged& error) {  // replace the file: only names and requests are lost
    Engine::Log::Warning(error.what());
    SocialGraph::PutDatabaseAside();
    people = std::make_unique<SocialGraph>();
  }
  return *people;
}

void EmbeddedSocial::Initialize(const std::string&, Engine::Answer<> then) {
  LetCharactersAnswer();  // before the game logs in, which gives the rewards of an event that is over
  CallLater(this, [this, then]() mutable {
    initialized = true;
    then();
  });
}

void EmbeddedSocial::ActivateApp() { LetCharactersAnswer(); }

// ---- the session

/// Also saves the session, for the next run.
void EmbeddedSocial::SetCurrentToken(std::optional<SocialToken> newToken) {
  token = std::move(newToken);
  Engine::Settings::SetText(sessionUserKey, LoggedInUser().value_or(""));
  Engine::Settings::SetInt(sessionEndKey, token ? token->expirationTime : 0);
}

/// Empty if the token is missing or forged, or has expired.
std::optional<std::string> EmbeddedSocial::LoggedInUser() const {
  if (!token) return {};
  return ReadSocialToken(token->tokenString, Engine::Clock::ServerUtcMilliseconds() / 1000);
}

void EmbeddedSocial::IssueToken(const std::string& userId, std::vector<std::string> permissions) {
  const std::int64_t now = Engine::Clock::ServerUtcMilliseconds();
  const std::int64_t sessionEnd = now + tokenLifetime.count();
  SetCurrentToken(SocialToken{.tokenString = SignSocialToken(userId, sessionEnd / 1000),
                              .userId = userId,
                              .expirationTime = sessionEnd,
                              .permissions = std::move(permissions),
                              .lastRefresh = now});
}

/// Lets the player choose one of this machine's profiles, and logs in as that one.
void EmbeddedSocial::LogIn(const std::vector<std::string>& permissions, Then then) {
  Prompt prompt{.kind = Prompt::Kind::Login,
                .pick = Prompt::Pick::One,
                .choices = {{"accept"}, {"cancel"}},
                .defaultChoice = "accept",
                .backChoice = "cancel"};
  try {
    for (const SocialPerson& profile : People().Profiles())
      prompt.items.push_back(PromptItemFor(profile, /*picked=*/prompt.items.empty()));
  } catch (const Engine::DatabaseError& error) {
    return AnswerWithError(then, error.what());
  }
  Prompts::Post(this, std::move(prompt), [this, permissions, then](const Prompt::Answer& answer) mutable {
    if (answer.choice != "accept" || answer.picked.empty()) return then({.cancelled = true});
    CallServer(then, [this, permissions, id = answer.picked.front()]() -> SocialResult {
      for (const SocialPerson& profile : People().Profiles()) {
        if (profile.id != id) continue;
        People().AddProfile(profile);  // makes it a friend of the other profiles
        IssueToken(id, permissions);
        return {};
      }
      return {.error = "unknown user"};
    });
  });
}

void EmbeddedSocial::RefreshToken(Then then) {
  CallServerAsUser(then, [this](const std::string& userId) {
    IssueToken(userId, token->permissions);
    return SocialResult{};
  });
}

void EmbeddedSocial::CallServer(Then then, std::function<SocialResult()> call) {
  const Fault fault = Faults::Of(Service::Social).TakeNext();
  CallAfter(this, fault.delay, [fault, then, call = std::move(call)]() mutable {
    SocialResult result{.error = "no connection"};
    if (IsOnline() && fault.kind != Fault::Kind::Fails) {
      try {
        SocialResult answer = call();
        const bool isAnswerLost = fault.kind != Fault::Kind::None;  // or cut short, which is the same here
        if (!isAnswerLost) result = std::move(answer);
      } catch (const Engine::DatabaseError& error) {
        result.error = error.what();
      }
    }
    then(result);
  });
}

void EmbeddedSocial::AnswerWithError(Then then, std::string error) {
  CallLater(this, [then, error = std::move(error)]() mutable { then({.error = std::move(error)}); });
}

void EmbeddedSocial::CallServerAsUser(Then then, std::function<SocialResult(const std::string&)> call) {
  CallServer(then, [this, call = std::move(call)] {
    const auto userId = LoggedInUser();
    return userId ? call(*userId) : SocialResult{.error = "not logged in"};
  });
}

// ---- requests

void EmbeddedSocial::GetAppLink(Engine::Answer<const std::string&> then) {
  CallLater(this, [this, then]() mutable {
    const std::string givenLink = std::exchange(appLink, {});  // each link is returned only once
    then(givenLink.empty() ? TakeLinkToWaitingRequests() : givenLink);
  });
}

/// Returns the link by which a notice about friends' requests would open the game: it contains the ids of the
/// waiting requests. Each request is in such a link at most once a day, so that the player isn't told about
/// it each time. Empty if there is nothing to tell.
std::string EmbeddedSocial::TakeLinkToWaitingRequests() {
  const auto userId = LoggedInUser();
  if (!userId || !IsOnline()) return {};
  std::string ids;
  try {
    for (const std::string& id : People().TakeWaitingRequests(*userId)) ids += (ids.empty() ? "" : ",") + id;
  } catch (const Engine::DatabaseError& error) {
    Engine::Log::Warning(error.what());
  }
  if (ids.empty()) return {};
  // The game only reads the ids from the inner address, and never opens it.
  return "pufflewick://authorize#target_url=" +
         Engine::EscapeForAddress("https://friends.invalid/?request_ids=" + ids);
}

/// Sends the request of a player to these friends. Some of them may be characters of the game, who answer
/// after a while.
SocialResult EmbeddedSocial::SendRequestTo(const std::vector<std::string>& friends, const std::string& sender,
                                           const std::string& data) {
  const std::string requestId = People().SendRequest(sender, friends, data);
  LetCharactersAnswer();  // starts the timer for their answers
  return {.dictionary = {{"request", requestId}}, .list = friends};
}

/// Lets the player choose the friends who get the request.
void EmbeddedSocial::SendRequest(const SocialRequest& request, Then then) {
  const auto sender = LoggedInUser();
  if (!sender) return AnswerWithError(then, "not logged in");
  Prompt prompt{.kind = Prompt::Kind::Request,
                .title = request.title,
                .text = request.message == request.title ? "" : request.message,  // not the same twice
                .pick = Prompt::Pick::Many,
                .choices = {{"send"}, {"cancel"}},
                .defaultChoice = "send",
                .backChoice = "cancel"};
  try {
    for (const SocialPerson& person : People().FriendsOf(*sender))
      if (!std::ranges::count(request.excludeIds, person.id))
        prompt.items.push_back(PromptItemFor(person, /*picked=*/true));
  } catch (const Engine::DatabaseError& error) {
    return AnswerWithError(then, error.what());
  }
  Prompts::Post(this, std::move(prompt),
                [this, data = request.data, then](const Prompt::Answer& answer) mutable {
                  if (answer.choice != "send" || answer.picked.empty()) return then({.cancelled = true});
                  CallServerAsUser(then, [this, data, friends = answer.picked](const std::string& userId) {
                    return SendRequestTo(friends, /*sender=*/userId, data);
                  });
                });
}

/// Reads or deletes what is at the path. ISocial::Graph lists the paths.
void EmbeddedSocial::Graph(const std::string& path, Method method, Then then) {
  CallServerAsUser(then, [this, path, method](const std::string& userId) {
    if (method == Method::Get) return GetAtPath(userId, path);
    const auto id = RequestIdInPath(path, userId);  // only requests can be deleted
    return id && People().DeleteRequest(*id, userId) ? SocialResult{}
                                                     : SocialResult{.error = "no such request"};
  });
}

/// ISocial::Graph lists the paths and their results.
SocialResult EmbeddedSocial::GetAtPath(const std::string& userId, const std::string& path) {
  if (path == "/me?fields=first_name") {
    if (const auto me = People().Find(userId)) return {.dictionary = {{"first_name", me->name}}};
  } else if (const auto id = RequestIdInPath(path, userId)) {
    if (const auto request = People().FindRequest(*id, userId))
      return {.dictionary = {{"data", request->data}, {"from.id", request->sender}}};
  } else if (const auto slash = path.find('/', 1); slash != std::string::npos) {
    // The path is "/<person's id>/<field>".
    const auto person = People().Find(path.substr(1, slash - 1));
    const std::string field = path.substr(slash + 1);
    if (person && field == "first_name") return {.list = {person->name}};
    if (person && field.starts_with("picture?"))
      return {.picture = Engine::Load<Engine::Sprite>(person->picture)};
  }
  return {.error = "nothing at this path"};
}

// ---- characters

/// Answers the player's requests to friends who are characters of the game, if these answers are due. Starts
/// a timer for the next answers.
void EmbeddedSocial::LetCharactersAnswer() {
  const auto userId = LoggedInUser();
  if (!userId) return;
  try {
    if (IsOnline())
      for (const SocialGraph::Request& request : People().RequestsDueForCharacters(*userId))
        AnswerRequestAsCharacter(request);
    const auto seconds = People().SecondsToNextAnswer(*userId);
    if (!seconds) return;
    // Answers that are still due wait for the network.
    const std::int64_t waitSeconds = *seconds > 0 ? *seconds : secondsBetweenOnlineChecks;
    const int timerNumber = ++newestTimerNumber;  // earlier timers then do nothing
    CallAfter(this, static_cast<double>(waitSeconds), [this, timerNumber] {
      if (timerNumber == newestTimerNumber) LetCharactersAnswer();
    });
  } catch (const Engine::DatabaseError& error) {  // the next ActivateApp tries again
    Engine::Log::Warning(error.what());
  }
}

/// Answers the player's request to a friend who is a character of the game. For this, it calls the backend
/// just as a real friend's game would.
void EmbeddedSocial::AnswerRequestAsCharacter(const SocialGraph::Request& request) {
  Engine::Json data = Engine::Json::parse(request.data, nullptr, /*allow_exceptions=*/false);
  const auto character = People().Find(request.receiver);
  if (!data.is_object() || !character) return People().CloseRequest(request);
  const auto callBackend = [&](const char* function, const Engine::Json& parameters) {
    RunAsFriend(character->id, function, parameters.dump());
  };

  const Engine::Json type = data["type"], playerId = data["pfId"];
  // A character sends lives once. In a collection event, it first joins the player's group, and then adds
  // items again and again.
  if (type == "ask_for_lives") {
    callBackend("sendLives",
                {{"playfabIds", Engine::Json::array({playerId})}, {"facebookId", character->id}});
  } else if (type == "collection_event" && request.timesAnswered == 0) {
    callBackend("acceptCollectionEventInvite",
                {{"Invitor", {{"invitorPlayFabId", playerId}, {"invitorFacebookId", request.sender}}},
                 {"FacebookId", character->id}});
    return People().ScheduleNextAnswer(request, /*answers=*/1, character->answerSeconds);
  } else if (type == "collection_event") {
    // What the character has collected while the game was closed comes all at once. If the event is over,
    // the rest would otherwise come after its rewards.
    const std::int64_t answersLeft = maxCollectingAnswers + 1 - request.timesAnswered;
    const std::int64_t answers = std::min(1 + request.secondsLate / secondsBetweenCollecting, answersLeft);
    callBackend("submitCollectionEventItems", {{"CollectedItems", answers * character->collects}});
    if (answers < answersLeft)
      return People().ScheduleNextAnswer(request, answers, answers * secondsBetweenCollecting);
  }
  People().CloseRequest(request);
}

}  // namespace Platform
