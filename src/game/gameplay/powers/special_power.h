// Special powers: what a full charge bar gives.
#pragma once
#include "game/gameplay/contracts/bubble_data.h"
#include "game/gameplay/powers/special_bubble.h"

namespace QIV::Gameplay {

/// From Inject to Eject it answers whenever the level needs a special bubble.
class SpecialPower : public SpecialBubble {
 public:
  static void Describe(Engine::Description<SpecialPower>& d) { d.Base<SpecialBubble>(); }

  void Inject(ILauncherForSpecialBubble& launcher, IGameplayService& gameplayService) override;
  void Eject();
  using SpecialBubble::Activate, SpecialBubble::Deactivate;
  virtual void Activate(Charger* charger);
  /// A bubble was launched. If it is the special one, the charge is used up.
  virtual void Deactivate(BubbleInformation launched);
  void Clear() override;

 protected:
  void UseUpCharge();

 private:
  Engine::Ref<Charger> charger;  // the one that gave the bubble
};

/// A bubble of its own, in a slot of its own.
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

/// Brings no bubble: the launcher rests for a moment, and the charge is gone.
class SpecialPowerWithoutBubble : public SpecialPower {
 public:
  using SpecialPower::Activate, SpecialPower::Deactivate;
  void Activate(Charger* charger) override;
  void Deactivate() override;

 protected:
  virtual void Begin(Charger* charger) { SpecialPower::Activate(charger); }

 private:
  void End();
};
class ExplosiveLineDrawing : public SpecialPowerWithoutBubble {
 public:
  static void Describe(Engine::Description<ExplosiveLineDrawing>& d) { d.Base<SpecialPower>(); }
};
/// Begins as power-ups do: with their sound, and without keeping the charger.
class RainbowBlast : public SpecialPowerWithoutBubble {
 public:
  static void Describe(Engine::Description<RainbowBlast>& d) { d.Base<SpecialPower>(); }

 protected:
  void Begin(Charger*) override { SpecialBubble::Activate(); }
};

/// Those that a level may play with, one at a time.
class AllSpecialPowers : public Engine::Resource {
 public:
  static void Describe(Engine::Description<AllSpecialPowers>& d);
  const std::vector<Engine::Asset<SpecialPower>>& SpecialPowers() const { return allSpecialPowers; }

 private:
  std::vector<Engine::Asset<SpecialPower>> allSpecialPowers;
};

}  // namespace QIV::Gameplay
