// Special powers: what a full charge bar gives.
#pragma once
#include "game/gameplay/contracts/bubble_data.h"
#include "game/gameplay/powers/special_bubble.h"

namespace QIV::Gameplay {

/// What the player gets for a full charge bar. Works from Inject until RemoveListeners.
class SpecialPower : public SpecialBubble {
 public:
  static void Describe(Engine::Description<SpecialPower>& d) { d.Base<SpecialBubble>(); }

  void Inject(ILauncherForSpecialBubble& launcher, IGameplayService& gameplayService) override;
  void RemoveListeners();
  using SpecialBubble::Activate, SpecialBubble::Deactivate;
  virtual void Activate(Charger* charger);
  virtual void Deactivate(BubbleInformation launched);
  void Clear() override;

 protected:
  void UseUpCharge();

 private:
  Engine::Ref<Charger> charger;  // the charge bar that activated this power
};

/// Loads a special bubble into an extra slot of the launcher.
class SpecialPowerBubble : public SpecialPower {
 public:
  static void Describe(Engine::Description<SpecialPowerBubble>& d) {
    d.Base<SpecialPower>()
        .Fields<&SpecialPowerBubble::specialBallBubbleData, &SpecialPowerBubble::shootThree>();
  }
  using SpecialPower::Activate, SpecialPower::Deactivate;
  void Activate(Charger* charger) override;
  void Deactivate() override;

 private:
  BubbleData specialBallBubbleData;
  bool shootThree = false;
};

/// Loads no bubble: pauses the launcher for a frame, and uses up the charge.
class SpecialPowerWithoutBubble : public SpecialPower {
 public:
  using SpecialPower::Activate, SpecialPower::Deactivate;
  void Activate(Charger* charger) override;
  void Deactivate() override;

 protected:
  virtual void ActivateWithSound(Charger* charger) { SpecialPower::Activate(charger); }

 private:
  void FinishPower();
};
class ExplosiveLineDrawing : public SpecialPowerWithoutBubble {
 public:
  static void Describe(Engine::Description<ExplosiveLineDrawing>& d) { d.Base<SpecialPower>(); }
};
/// Plays the sound of a power-up when it starts, not that of a special power.
class RainbowBlast : public SpecialPowerWithoutBubble {
 public:
  static void Describe(Engine::Description<RainbowBlast>& d) { d.Base<SpecialPower>(); }

 protected:
  void ActivateWithSound(Charger*) override { SpecialBubble::Activate(); }
};

/// All special powers. A level uses one of them at a time.
class AllSpecialPowers : public Engine::Resource {
 public:
  static void Describe(Engine::Description<AllSpecialPowers>& d);
  const std::vector<Engine::Asset<SpecialPower>>& SpecialPowers() const { return allSpecialPowers; }

 private:
  std::vector<Engine::Asset<SpecialPower>> allSpecialPowers;
};

}  // namespace QIV::Gameplay
