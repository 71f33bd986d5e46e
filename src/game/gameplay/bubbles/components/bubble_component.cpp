/*
 * Connects components to their bubble and gives them shared helpers for event order, turns and
 * effects. Created registers BubbleInitialized as a listener, and the bubble's event later
 * delivers the settings, service and rack before Initialize runs. IsTurnToAct and ShowEffect use
 * the stored service unchecked, so they must not be called earlier.
 */
#include "game/gameplay/bubbles/components/bubble_component.h"

#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/contracts/i_gameplay_service_for_bubbles.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {

void BubbleComponentBase::Created() {
  if (bubble)
    bubble->OnInitialized().RegisterListener(Engine::Listen<&BubbleComponentBase::BubbleInitialized>(this));
}

void BubbleComponentBase::BubbleInitialized(const BubbleComponentDataList& dataOfComponents,
                                            IGameplayServiceForBubbles* service, IRackForBubbles* newRack) {
  gameplayService = service;
  rack = newRack;
  // Settings must be taken before Initialize, which may read them: the cluster bomb passes
  // Data().ExplosionRadius() to its explosion there.
  TakeData(dataOfComponents);
  Initialize();
}

int BubbleComponentBase::GetEventOrder() const {
  const BubbleType type = bubble->Type();
  if (BubbleTypeExtension::IsBossBubble(type)) return OrderOnBoss();
  const BubbleType family = BubbleTypeExtension::GetTemplateBubbleType(type);
  const bool isCover = family == BubbleType::CoverBubbleR2Random || family == BubbleType::CoverBubbleR3Random;
  // A bubble that is neither boss nor one of these two covers gets -1.
  return isCover ? OrderOnCover() : -1;
}

bool BubbleComponentBase::IsTurnToAct(int period) const {
  const RackHexField* field = bubble->ParentHexField();
  // With period 3, this can be true in turns 2, 5 and 8. Testing period first avoids a remainder
  // by 0.
  return period > 0 && (gameplayService->CurrentTurn() + 1) % period == 0 && field &&
         field->IsVisibleOnScreen();
}

void BubbleComponentBase::KeepTurnWaitingUntil(RackHexField& field, std::function<bool()> isDone) {
  field.HitByEffectBubble(std::move(isDone));
}

bool BubbleComponentBase::CallComponentResolvingOnParentHexField() const {
  RackHexField* field = bubble ? bubble->ParentHexField() : nullptr;
  // Without a field there is nothing to resolve, so the result is true and no caller waits.
  return !field || field->ResolveBubbleComponents();
}

void BubbleComponentBase::ShowEffect(SpecialPFX kind) const {
  BubbleTemplatesPool& pool = gameplayService->BubblePool();
  if (const RackHexField* field = bubble->ParentHexField())
    pool.GetSpecialPFX(kind, *field);
  else
    pool.GetSpecialPFX(kind, GetTransform().Position());
}

}  // namespace QIV::Gameplay::BubbleComponents
