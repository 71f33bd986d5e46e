// The base of special powers and power-ups, which usually put a special bubble into the launcher.
#pragma once
#include "engine/assets/asset.h"
#include "game/gameplay/contracts/i_gameplay_service.h"
#include "game/gameplay/contracts/i_launcher.h"

namespace QIV::Gameplay {

/// The base class of special powers and power-ups. An active one is deactivated when the level ends.
class SpecialBubble : public Engine::Resource {
 public:
  enum class States { Uninitalized, Initalized, Active, Inactive };
  static void Describe(Engine::Description<SpecialBubble>& d) { d.Base<Resource>(); }

  EventList<> OnFinished{1};

  virtual void Inject(ILauncherForSpecialBubble& launcher, IGameplayService& gameplayService);
  /// Called for each level.
  virtual void Initialize();
  virtual void Activate();
  virtual void Deactivate();
  void Abort();
  virtual void Clear();

  States State() const { return currentState; }
  bool Initialized() const { return currentState != States::Uninitalized; }

 protected:
  ILauncherForSpecialBubble* launcher = nullptr;
  IGameplayService* gameplayService = nullptr;
  States currentState = States::Uninitalized;

 private:
  void LevelEnded(bool won);
};

}  // namespace QIV::Gameplay
