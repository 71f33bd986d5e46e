// The mood of an island, which follows what is built on it.
#pragma once
#include "engine/render/sky.h"

namespace QIV::Metagame {

/// With each major whose built look is on, the dusk warms and more of the ambient life comes. What is built
/// when the island appears counts at once, what is built later eases in.
class IslandLife : public Engine::Behaviour {
 public:
  static void Describe(Engine::Description<IslandLife>& d) {
    using L = IslandLife;
    d.Base<Behaviour>().Fields<&L::sky, &L::majors, &L::life, &L::lifeFrom, &L::evening, &L::dawn>();
  }

  /// How many majors count so far; between two whole numbers while a new one eases in.
  float Majors() const { return shown; }

  void LateUpdate() override;

 private:
  struct Progress {
    int built = 0;
    bool building = false;  // one of them is only just being built
  };
  Progress CountMajors() const;
  void ColourSky();

  Engine::Ref<Engine::Sky> sky;
  Engine::Ref<Engine::SceneObject> majors, life;
  std::vector<int> lifeFrom;  // for each child of `life`: with so many majors it is there
  /// Top, middle and horizon of the sky: when all is built, and when there is a dawn, after the last major.
  std::vector<Engine::Colour> evening, dawn;

  float shown = -1;  // majors, on the way to their count
  bool easing = false;
};

/// Lets the Motion beside it begin when so many majors are built: a landmark moves with its last piece.
class StartsWithMajor : public Engine::Behaviour {
 public:
  static void Describe(Engine::Description<StartsWithMajor>& d) {
    d.Base<Behaviour>().Fields<&StartsWithMajor::major>();
  }
  void Update() override;

 private:
  int major = 1;
};

/// On a thing that flies round the island, beside its Motion: it shrinks before it comes so near the camera
/// that it would hide what the player should see, such as an upgrade while it is built.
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
