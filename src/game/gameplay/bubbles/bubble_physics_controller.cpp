#include "game/gameplay/bubbles/bubble_physics_controller.h"

#include "engine/base/random.h"
#include "engine/render/debug_lines.h"
#include "game/core/audio/audio_action_names.h"
#include "game/gameplay/bubbles/bubble.h"
#include "game/gameplay/contracts/rack_marks.h"
#include "game/gameplay/rack/rack.h"
#include "game/util/math_extensions.h"
#include "game/util/random_extension.h"

namespace QIV::Gameplay {

using Engine::Vec2, Engine::Vec3;
ENGINE_REGISTER(BubblePhysicsData, BubblePhysicsController);

void BubblePhysicsController::Created() {
  circleCollider = Get<Engine::Collider>();
  rigidBody = Get<Engine::Body>();
  bubble = Get<IBubble>();
  trigger = Object().FindInSubtree<Vexo::Physics::TriggerContentList2D>(/*inactiveToo=*/true);
  Engine::Require(data && circleCollider && rigidBody && bubble && trigger,
                  "BubblePhysicsController needs data, a Collider, a Body, a bubble, and a child with "
                  "TriggerContentList2D");
  // The template's own layer, or else the layer of all bubbles on the rack.
  layerOnRack = Object().Layer() ? Object().Layer() : data->layerToSwitchToWhenOnRack.number;

  using Self = BubblePhysicsController;
  bubble->OnPlacedOnLauncher().RegisterListener(Engine::Listen<&Self::PrepareForLaunching>(this));
  bubble->OnLaunched().RegisterListener(Engine::Listen<&Self::Launched>(this));
  bubble->OnBubbleWasPlacedInRackAfterCollision().RegisterListener(
      Engine::Listen<&Self::StopMovementAndDeactivate>(this));
  bubble->OnDropped().RegisterListener(Engine::Listen<&Self::Drop>(this));
  bubble->OnDroppedOutOfScreen().RegisterListener(Engine::Listen<&Self::StopDropping>(this));
  bubble->OnClear().RegisterListener(Engine::Listen<&Self::Clear>(this));
  trigger->ColliderEntered.RegisterListener(Engine::Listen<&Self::HitBubbleOnRack>(this));

  rigidBody->SetDynamic(false);
  SetColliderRadius(data->basicColliderRadius);
}

void BubblePhysicsController::SetColliderRadius(float radius) {
  circleCollider->SetRadius(radius);
  bubble->SetRadius(circleCollider->Shape().radius);
}

void BubblePhysicsController::SetCollidable(bool collidable) {
  circleCollider->SetEnabled(collidable);
  if (trigger->Collider()) trigger->Collider()->SetEnabled(collidable);
}

void BubblePhysicsController::SwitchState(State next) {
  if (next == currentState) return;
  if (next == State::Launched) {
    numberOfCollisions = 0;
    SetEnabled(true);
  }
  currentState = next;
  rigidBody->SetDynamic(next != State::Inactive);
}

void BubblePhysicsController::PrepareForLaunching() {
  SetColliderRadius(data->colliderRadiusWhileFlying);
  rigidBody->SetGravityScale(0);
  Object().SetLayer(data->layerOfBubblesWhenLaunched.number);
}

void BubblePhysicsController::Launched(Vec2 direction, float power) {
  if (!Object().ActiveSelf()) return;  // a rainbow bubble despawns at its launch
  positionOnLastVelocityChange = Centre();
  Object().SetLayer(data->layerOfBubblesWhenLaunched.number);
  SwitchState(State::Launched);
  rigidBody->AddImpulse(direction * power);
}

/// Remembers where the shot last changed its direction, as its current straight path begins there.
void BubblePhysicsController::PhysicsStep() {
  const Vec2 velocity = rigidBody->Velocity();
  if (velocity != Vec2(0) && velocityLastFixedFrame != Vec2(0) &&
      glm::distance(glm::normalize(velocity), glm::normalize(velocityLastFixedFrame)) > 1e-5f)
    positionOnLastVelocityChange = Centre();
  velocityLastFixedFrame = velocity;
}

/// Counts the bounces of a shot off the walls.
void BubblePhysicsController::Contact(Engine::Collider& other) {
  if (other.Object().Layer() != data->layerToCollideWith.number || currentState != State::Launched) return;
  ++numberOfCollisions;
  Audio::PlaySound(Audio::AudioActionNames::PlayBubbleBouncedOffWallSound);
}

/// Called when a shot touches something on its way: a bubble or a barrier of the rack, or the top row.
void BubblePhysicsController::HitBubbleOnRack(Engine::Collider* other) {
  if (!IsEnabled() || currentState != State::Launched) return;
  const int layer = other->Object().Layer();
  if (other->Object().Tag() == data->deadlyBarrierTag)
    bubble->Despawn();
  else if (layer == data->layerOfBubblesInRack.number || layer == data->layerOfBubbleBarriers.number)
    HitField(*other);
  else if (layer == data->layerOfTopRow.number)
    HitTopRow(*other);
}

/// Moves the shot back along its path to the point where it first touched the hit bubble.
void BubblePhysicsController::HitField(const Engine::Collider& other) {
  auto* field = other.Object().FindInSelfOrAncestors<RackHexField>();
  if (!field) return;
  const Engine::Box hitBounds = other.Bounds(), shotBounds = circleCollider->Bounds();
  const Vec2 startOfPath = positionOnLastVelocityChange;
  // The shot touches the bubble where its path meets a circle of this radius around the bubble's centre.
  const float distanceAtTouch = (hitBounds.width + shotBounds.width) / 2;
  Vec2 firstTouch, secondIntersection;
  if (startOfPath != Centre() &&
      MathExtensions::GetCircleLineIntersectionPoint(startOfPath, Centre(), hitBounds.Centre(),
                                                     distanceAtTouch, firstTouch, secondIntersection,
                                                     /*debugRays=*/RackMarks::Shown()) > 0)
    GetTransform().SetPosition(Vec3(firstTouch, 0));
  bubble->CollidedWithRack(field, velocityLastFixedFrame, /*relativeVelocity=*/Vec2(0));
}

Vec2 BubblePhysicsController::ArrivalAtTopRow(const Engine::Collider& topRow, Vec2 from, Vec2 direction) {
  return std::abs(direction.y) > 1e-4f ? from + direction * ((topRow.Bounds().bottom - from.y) / direction.y)
                                       : from;
}

/// Developers can switch this line on in the debug menu.
static void DrawPathForDebugging(Vec2 start, Vec3 end) {
  if (RackMarks::Shown()) Engine::DebugLine(Vec3(start, 0), end, /*colour=*/{0, 0, 0, 1}, /*seconds=*/4);
}

/// Moves the shot along its path to the lower edge of the top row.
void BubblePhysicsController::HitTopRow(const Engine::Collider& other) {
  auto* topRow = other.Object().Get<TopRowCollider>();
  if (!topRow) return;
  const Vec3 position = GetTransform().Position();
  const Vec2 startOfPath = positionOnLastVelocityChange;  // where the shot last bounced, or was launched
  const Vec2 direction = Vec2(position) - startOfPath;
  GetTransform().SetPosition(Vec3(ArrivalAtTopRow(other, Vec2(position), direction), position.z));
  DrawPathForDebugging(startOfPath, GetTransform().Position());
  topRow->BubbleHitTopRow(dynamic_cast<Bubble*>(bubble), velocityLastFixedFrame);
}

/// Called when the shot has got its field in the rack.
void BubblePhysicsController::StopMovementAndDeactivate() {
  SwitchState(State::Inactive);
  rigidBody->SetVelocity(Vec2(0));
  Object().SetLayer(layerOnRack);
  rigidBody->Sleep();
  SetColliderRadius(data->basicColliderRadius);
  SetEnabled(false);
}

/// Lets the bubble fall, with a random push and spin.
void BubblePhysicsController::Drop() {
  SwitchState(State::Dropping);
  Engine::Random& random = Engine::Random::Visuals();
  const float power = random.Float(data->droppingRandomForceMin, data->droppingRandomForceMax);
  rigidBody->AddImpulse(RandomExtension::OnUnitCircle(random, 0, 360) * power);
  const float spinDirection = random.Int(0, 2) == 1 ? 1.f : -1.f;  // Int returns 0 or 1
  rigidBody->AddTorque(power * spinDirection * data->baseRotation);
  SetEnabled(true);
  rigidBody->SetGravityScale(data->droppingGravityScale);
  Object().SetLayer(data->layerOfBubblesDropping.number);
}

void BubblePhysicsController::StopDropping() {
  SwitchState(State::Inactive);
  rigidBody->SetGravityScale(0);
  Object().SetLayer(layerOnRack);
}

/// Called when the bubble returns to its pool. Undoes all that launching, dropping and ghosts have changed.
void BubblePhysicsController::Clear() {
  SetEnabled(true);
  rigidBody->SetVelocity(Vec2(0));
  rigidBody->Sleep();
  rigidBody->SetGravityScale(0);
  currentState = State::Inactive;
  rigidBody->SetDynamic(false);
  velocityLastFixedFrame = Vec2(0);
  SetColliderRadius(data->basicColliderRadius);
  SetCollidable(true);
  Object().SetLayer(layerOnRack);
}

}  // namespace QIV::Gameplay
