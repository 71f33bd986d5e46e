// The rainbow bubble: destroys bubbles in a straight line from the launcher.
#pragma once
#include "game/gameplay/bubbles/components/bubble_component.h"
#include "game/gameplay/contracts/special_pfx.h"

namespace QIV::Gameplay::BubbleComponents {

class BubbleComponentRainbowBubbleData : public BubbleComponentData {
 public:
  static void Describe(Engine::Description<BubbleComponentRainbowBubbleData>& d) {
    d.Base<BubbleComponentData>()
        .Fields<&BubbleComponentRainbowBubbleData::w, &BubbleComponentRainbowBubbleData::i>();
  }
  int ExplosionWidth() const { return w; }
  Gameplay::ImpactType ImpactType() const { return static_cast<Gameplay::ImpactType>(i); }

 private:
  int w = 1, i = static_cast<int>(Gameplay::ImpactType::LinearImpact);
};

/// Never flies: at its launch it destroys exactly the bubbles that the aim has marked, and is gone.
class BubbleComponentRainbowBubble : public BubbleComponent<BubbleComponentRainbowBubbleData>,
                                     public IImpactInfoProvider {
 public:
  static void Describe(Engine::Description<BubbleComponentRainbowBubble>& d) {
    d.Base<BubbleComponent>()
        .Fields<&BubbleComponentRainbowBubble::beamParticle, &BubbleComponentRainbowBubble::victimParticle>();
  }
  void Created() override;
  int GetImpactExtent() const override { return Data().ExplosionWidth(); }
  Gameplay::ImpactType GetImpactType() const override { return Data().ImpactType(); }

 protected:
  void Initialize() override {}

 private:
  void Launched(Engine::Vec2 direction, float power);
  SpecialPFX beamParticle = SpecialPFX::RainbowBubbleBeam;  // in its template, the beam points up
  SpecialPFX victimParticle = SpecialPFX::RainbowBubbleVictumExplosionRadius0;
};

}  // namespace QIV::Gameplay::BubbleComponents
