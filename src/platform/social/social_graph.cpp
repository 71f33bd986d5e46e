#include "platform/social/social_graph.h"

#include <algorithm>
#include <cctype>
#include <filesystem>

#include "engine/system/clock.h"
#include "engine/system/crypto.h"
#include "engine/system/files.h"

namespace Platform {

ENGINE_REGISTER(SocialCharacters);

namespace {
constexpr std::int64_t secondsOfADay = 24 * 60 * 60, requestLifetime = 14 * secondsOfADay;
// The ids of profiles begin here. Friends who are characters of the game have smaller ids.
constexpr std::uint64_t firstProfileId = 100'000'000'000'000;

std::int64_t NowInSeconds() { return Engine::Clock::ServerUtcMilliseconds() / 1000; }

/// Returns a number of at most 14 digits.
std::uint64_t NumberFromHash(std::string_view bytes) {
  return std::stoull(Engine::Crypto::Hex(Engine::Crypto::Sha256(bytes)).substr(0, 11), nullptr, 16);
}
}  // namespace

void SocialGraph::PutDatabaseAside() {
  Engine::Database::PutAside(Engine::Files::SharedFolder() + "/social.db");
}

SocialGraph::SocialGraph()
    : content(Engine::Load<SocialCharacters>("Configurations/Friends")),
      database(Engine::Files::SharedFolder() + "/social.db", {R"(
        CREATE TABLE profiles (id TEXT PRIMARY KEY, name TEXT NOT NULL);
        -- due_at: when a character answers it, or when it is offered to a profile
        CREATE TABLE requests (id TEXT NOT NULL, receiver TEXT NOT NULL, sender TEXT NOT NULL,
                               data TEXT NOT NULL, to_character INTEGER NOT NULL, sent_at INTEGER NOT NULL,
                               due_at INTEGER NOT NULL, times_answered INTEGER NOT NULL DEFAULT 0,
                               PRIMARY KEY (id, receiver), UNIQUE (receiver, sender, data));
        CREATE TABLE answers (receiver TEXT NOT NULL, sender TEXT NOT NULL, data TEXT NOT NULL,
                              answered_at INTEGER NOT NULL, PRIMARY KEY (receiver, sender, data));
      )"}) {
  if (!content) content = Engine::MakeAsset<SocialCharacters>();
  database.Check();  // throws if the file is damaged
}

/// Gives the profile one of the profile pictures, always the same one.
SocialPerson SocialGraph::MakeProfile(std::string id, std::string name) const {
  SocialPerson person{.id = std::move(id), .name = std::move(name)};
  const auto& pictures = content->profilePictures;
  if (!pictures.empty()) person.picture = pictures[NumberFromHash(person.id) % pictures.size()];
  return person;
}

SocialPerson SocialGraph::CurrentProfile() const {
  std::string name = std::filesystem::path(Engine::Files::DataFolder()).filename();
  const std::string id = std::to_string(firstProfileId + NumberFromHash(name));
  name[0] = static_cast<char>(std::toupper(static_cast<unsigned char>(name[0])));
  return MakeProfile(id, name);
}

void SocialGraph::AddProfile(const SocialPerson& profile) {
  database.Run("INSERT OR IGNORE INTO profiles VALUES (?, ?)", profile.id, profile.name);
}

std::vector<SocialPerson> SocialGraph::Profiles() {
  std::vector<SocialPerson> profiles{CurrentProfile()};
  const std::string ownId = profiles[0].id;
  for (auto rows = database.Query("SELECT id, name FROM profiles WHERE id != ? ORDER BY name", ownId);
       rows.Next();)
    profiles.push_back(MakeProfile(rows.Text(0), rows.Text(1)));
  return profiles;
}

std::vector<SocialPerson> SocialGraph::FriendsOf(const std::string& id) {
  std::vector<SocialPerson> friends;
  for (auto rows = database.Query("SELECT id, name FROM profiles WHERE id != ? ORDER BY name", id);
       rows.Next();)
    friends.push_back(MakeProfile(rows.Text(0), rows.Text(1)));
  friends.insert(friends.end(), content->characters.begin(), content->characters.end());
  return friends;
}

std::optional<SocialPerson> SocialGraph::Find(const std::string& id) {
  for (const SocialPerson& character : content->characters)
    if (character.id == id) return character;
  if (auto name = database.Text("SELECT name FROM profiles WHERE id = ?", id)) return MakeProfile(id, *name);
  return {};
}

std::string SocialGraph::SendRequest(const std::string& sender, const std::vector<std::string>& receivers,
                                     const std::string& data) {
  const std::string id = std::to_string(NumberFromHash(Engine::Crypto::RandomBytes(16)));
  const std::int64_t now = NowInSeconds();
  Engine::Database::Transaction transaction(database);
  database.Run("DELETE FROM requests WHERE sent_at < ?", now - requestLifetime);
  for (const std::string& receiver : receivers) {
    const auto person = Find(receiver);
    if (!person) continue;
    std::int64_t dueAt = now + person->answerSeconds;
    if (person->IsCharacter()) {
      // Asking again doesn't delay the answer. But a request that is older than a day may be an invitation to
      // an earlier collection event, and one from the future was sent while the clock was ahead. The new one
      // replaces both.
      if (database.Int("SELECT 1 FROM requests WHERE receiver = ? AND sender = ? AND data = ? "
                       "AND sent_at > ? AND sent_at <= ?",
                       receiver, sender, data, now - secondsOfADay, now))
        continue;
      // A character answers the same request at most once a day.
      if (const auto lastAnsweredAt =
              database.Int("SELECT answered_at FROM answers WHERE receiver = ? AND sender = ? AND data = ?",
                           receiver, sender, data))
        dueAt = std::max(dueAt, std::min(*lastAnsweredAt, now) + secondsOfADay);
    }
    constexpr std::int64_t timesAnswered = 0;
    database.Run("INSERT OR REPLACE INTO requests VALUES (?, ?, ?, ?, ?, ?, ?, ?)", id, receiver, sender,
                 data, std::int64_t{person->IsCharacter()}, now, dueAt, timesAnswered);
  }
  transaction.Commit();
  return id;
}

std::optional<SocialGraph::Request> SocialGraph::FindRequest(const std::string& id,
                                                             const std::string& receiver) {
  auto rows = database.Query("SELECT sender, data FROM requests WHERE id = ? AND receiver = ?", id, receiver);
  if (!rows.Next()) return {};
  return Request{.id = id, .sender = rows.Text(0), .receiver = receiver, .data = rows.Text(1)};
}

bool SocialGraph::DeleteRequest(const std::string& id, const std::string& receiver) {
  return database.Run("DELETE FROM requests WHERE id = ? AND receiver = ?", id, receiver) > 0;
}

std::vector<std::string> SocialGraph::TakeWaitingRequests(const std::string& receiver) {
  const std::int64_t now = NowInSeconds();
  std::vector<std::string> ids;
  for (auto rows =
           database.Query("SELECT id FROM requests WHERE receiver = ? AND due_at <= ? AND sent_at >= ? "
                          "ORDER BY sent_at",
                          receiver, now, now - requestLifetime);
       rows.Next();)
    ids.push_back(rows.Text(0));
  for (const std::string& id : ids)  // don't return them again for a day
    database.Run("UPDATE requests SET due_at = ? WHERE id = ? AND receiver = ?", now + secondsOfADay, id,
                 receiver);
  return ids;
}

std::vector<SocialGraph::Request> SocialGraph::RequestsDueForCharacters(const std::string& sender) {
  const std::int64_t now = NowInSeconds();
  std::vector<Request> due;
  for (auto rows = database.Query("SELECT id, receiver, data, times_answered, due_at FROM requests "
                                  "WHERE sender = ? AND to_character AND due_at <= ? ORDER BY due_at",
                                  sender, now);
       rows.Next();)
    due.push_back({.id = rows.Text(0),
                   .sender = sender,
                   .receiver = rows.Text(1),
                   .data = rows.Text(2),
                   .timesAnswered = static_cast<int>(rows.Int(3)),
                   .secondsLate = now - rows.Int(4)});
  return due;
}

std::optional<std::int64_t> SocialGraph::SecondsToNextAnswer(const std::string& sender) {
  return database.Int("SELECT MIN(due_at) - ? FROM requests WHERE sender = ? AND to_character",
                      NowInSeconds(), sender);
}

void SocialGraph::ScheduleNextAnswer(const Request& request, std::int64_t answers, std::int64_t seconds) {
  database.Run(
      "UPDATE requests SET due_at = due_at + ?, times_answered = times_answered + ? WHERE id = ? AND "
      "receiver = ?",
      seconds, answers, request.id, request.receiver);
}

/// Removes the request, but remembers when its answer was due, for SendRequest. If the game wasn't running
/// then, that may be long ago.
void SocialGraph::CloseRequest(const Request& request) {
  Engine::Database::Transaction transaction(database);
  database.Run(
      "INSERT OR REPLACE INTO answers SELECT receiver, sender, data, due_at FROM requests "
      "WHERE id = ? AND receiver = ?",
      request.id, request.receiver);
  DeleteRequest(request.id, request.receiver);
  transaction.Commit();
}

}  // namespace Platform
