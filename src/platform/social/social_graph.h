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
  std::string picture{};  // a sprite of the content
  // Of characters:
  int answerSeconds = 0;  // until a request is answered
  int collects = 0;       // items of a collection event, each time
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

/// social.db beside the profiles, which all of them share. Times are UTC seconds since 1970.
class SocialGraph {
 public:
  struct Request {
    std::string id, sender, receiver, data;
    int timesAnswered = 0;  // by a character
  };

  SocialGraph();
  /// Puts a damaged file aside.
  static void Forget();

  /// The person of this profile. The id follows from the profile's name, so it outlives the profile's files.
  SocialPerson OwnPerson() const;
  /// From now on the other profiles see it.
  void Join(const SocialPerson& profile);
  /// Those that have joined, and this one, which comes first.
  std::vector<SocialPerson> Profiles();
  /// The other profiles, then the characters.
  std::vector<SocialPerson> FriendsOf(const std::string& id);
  std::optional<SocialPerson> Find(const std::string& id);

  /// Each receiver gets it in place of an equal one that still waits. Gives its id.
  std::string Send(const std::string& sender, const std::vector<std::string>& receivers,
                   const std::string& data);
  std::optional<Request> FindRequest(const std::string& id, const std::string& receiver);
  bool Delete(const std::string& id, const std::string& receiver);
  /// Ids of the requests that wait for him. Each is offered once a day.
  std::vector<std::string> Offer(const std::string& receiver);

  /// His requests that characters should answer by now.
  std::vector<Request> DueForCharacters(const std::string& sender);
  /// Seconds until the next one; none when none waits.
  std::optional<std::int64_t> SecondsToNextAnswer(const std::string& sender);
  /// A character has answered it, and does so again so many seconds after this answer was due.
  void Repeat(const Request& request, std::int64_t seconds);
  /// A character has answered it for good; the same request again is answered a day later at the earliest.
  void Close(const Request& request);

 private:
  SocialPerson ProfilePerson(std::string id, std::string name) const;

  Engine::Asset<SocialCharacters> content;
  Engine::Database database;
};

}  // namespace Platform
