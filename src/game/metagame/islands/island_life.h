// An island's sky and ambient life, which change when the player builds upgrades.
#pragma once
#include "engine/render/sky.h"

namespace QIV::Metagame {

/// Each major upgrade gives the evening sky warmer colours, and brings more ambient life. The sky changes
/// gradually if the player sees the upgrade being built, else at once.
class IslandLife : public Engine::Behaviour {
 public:
  static void Describe(Engine::Description<IslandLife>& d) {
    using L = IslandLife;
    d.Base<Behaviour>().Fields<&L::sky, &L::majors, &L::life, &L::lifeFrom, &L::evening, &L::dawn>();
  }

  /// The number of built major upgrades. While the player sees one being built, this number rises gradually.
  float Majors() const { return majorsInSky; }

  void LateUpdate() override;

 private:
  struct Progress {
    int built = 0;
    bool isBuilding = false;  // whether a major upgrade is being built right now
  };
  Progress CountMajors() const;
  void ShowLife(int builtMajors);
  void UpdateMajorsInSky(const Progress& progress);
  void ColourSky();
  Engine::Colour ColourOfBand(std::size_t band, float warmth, float dawnFraction) const;
  Engine::Colour EveningColour(std::size_t band, float warmth) const;

  Engine::Ref<Engine::Sky> sky;
  Engine::Ref<Engine::SceneObject> majors, life;
  std::vector<int> lifeFrom;  // how many major upgrades each child of `life` needs to appear
  /// Each list has the colours of the sky's top, middle and horizon. If `dawn` isn't empty, it replaces
  /// `evening` when the last major upgrade is built.
  std::vector<Engine::Colour> evening, dawn;

  float majorsInSky = -1;  // see Majors(); below 0 until the first frame
  bool isSkyChanging = false;
};

/// Starts the object's Motion when the number of built major upgrades reaches `major`.
class StartsWithMajor : public Engine::Behaviour {
 public:
  static void Describe(Engine::Description<StartsWithMajor>& d) {
    d.Base<Behaviour>().Fields<&StartsWithMajor::major>();
  }
  void Update() override;

 private:
  int major = 1;
};

/// Shrinks a flying object near the camera, so that it doesn't hide the island.
class GivesWayToCamera : public Engine::Behaviour {
 public:
  static void Describe(Engine::Description<GivesWayToCamera>& d) {
    d.Base<Behaviour>().Fields<&GivesWayToCamera::radius>();
  }
  void LateUpdate() override;

 private:
  float radius = 0.5f;
};

}  // namespace QIV::Metagame
