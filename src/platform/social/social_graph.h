// What the embedded social network knows: people, and the requests between them.
#pragma once
#include <optional>
#include <vector>

#include "engine/assets/asset.h"
#include "engine/render/sprite.h"
#include "engine/system/database.h"

namespace Platform {

struct SocialPerson {
  static void Describe(Engine::Description<SocialPerson>& d) {
    using P = SocialPerson;
    d.Fields<&P::id, &P::name, &P::picture, &P::answerSeconds, &P::collects>();
  }
  bool IsCharacter() const { return answerSeconds > 0; }

  std::string id{}, name{};
  std::string picture{};  // path of a sprite in the game's content
  // Only for friends who are fictional characters of the game:
  int answerSeconds = 0;  // until the character answers a request
  int collects = 0;       // how many items the character adds to a collection event with each answer
};

/// content/game/Configurations/Friends.tree: the characters of the game who are friends of every player.
class SocialCharacters : public Engine::Resource {
 public:
  static void Describe(Engine::Description<SocialCharacters>& d) {
    d.Base<Resource>().Fields<&SocialCharacters::characters, &SocialCharacters::profilePictures>();
  }
  std::vector<SocialPerson> characters;
  std::vector<std::string> profilePictures;  // each profile has one of these
};

/// The database .services/social.db beside the profiles, shared by all of them. Times are UTC seconds since
/// 1970.
class SocialGraph {
 public:
  struct Request {
    std::string id, sender, receiver, data;
    int timesAnswered = 0;         // how many times a character of the game has answered the request
    std::int64_t secondsLate = 0;  // how long ago the character's next answer was due
  };

  SocialGraph();
  /// Call this if the database is damaged. Renames its file, so that the next SocialGraph creates a new one.
  static void PutDatabaseAside();

  /// Returns the current profile as a person. The id is derived from the profile's name, so it outlives the
  /// profile's files.
  SocialPerson CurrentProfile() const;
  /// Adds the profile to the social network. All profiles in the network are friends.
  void AddProfile(const SocialPerson& profile);
  /// Returns the current profile, and then the others in the social network.
  std::vector<SocialPerson> Profiles();
  /// Returns all profiles in the social network except `id`, and then the game's characters.
  std::vector<SocialPerson> FriendsOf(const std::string& id);
  std::optional<SocialPerson> Find(const std::string& id);

  /// Returns the request's id. If the receiver already has a request with the same sender and data, the new
  /// one replaces it. But if the receiver is a character of the game, the old request stays for a day.
  std::string SendRequest(const std::string& sender, const std::vector<std::string>& receivers,
                          const std::string& data);
  std::optional<Request> FindRequest(const std::string& id, const std::string& receiver);
  bool DeleteRequest(const std::string& id, const std::string& receiver);
  /// Returns the ids of the receiver's waiting requests, but each id at most once a day.
  std::vector<std::string> TakeWaitingRequests(const std::string& receiver);

  /// Returns the sender's requests that the game's characters should answer now.
  std::vector<Request> RequestsDueForCharacters(const std::string& sender);
  /// Seconds until the next answer is due; empty when no request waits.
  std::optional<std::int64_t> SecondsToNextAnswer(const std::string& sender);
  /// Records that a character has given so many answers at once. The next one is due `seconds` after the
  /// first of them was.
  void ScheduleNextAnswer(const Request& request, std::int64_t answers, std::int64_t seconds);
  /// Removes a request that a character has answered. If the sender repeats the request, the next answer is
  /// due at least a day after this one was.
  void CloseRequest(const Request& request);

 private:
  SocialPerson MakeProfile(std::string id, std::string name) const;

  Engine::Asset<SocialCharacters> content;
  Engine::Database database;
};

}  // namespace Platform
