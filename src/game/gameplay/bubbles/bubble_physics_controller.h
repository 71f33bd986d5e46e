// Moves a shot from the launcher to its first hit on the rack, and a dropped bubble as it falls.
#pragma once
#include "engine/physics/body.h"
#include "game/core/physics/trigger_content_list.h"
#include "game/gameplay/bubbles/bubble_physics_data.h"
#include "game/gameplay/contracts/i_bubble.h"

namespace QIV::Gameplay {

/// Moves a bubble with physics. The bubble's object needs a Body and a circle Collider, which bounces off
/// walls. One of its descendants needs a TriggerContentList2D, which detects the rack.
class BubblePhysicsController : public Vexo::SceneBehaviour,
                                public IBounceInfo,
                                public Engine::ITouchListener {
 public:
  enum class State { Inactive, Launched, Dropping };
  static void Describe(Engine::Description<BubblePhysicsController>& d) {
    d.Base<Vexo::SceneBehaviour>().Fields<&BubblePhysicsController::data>();
  }

  int NumberOfBounces() const override { return numberOfCollisions; }
  bool Active() const { return rigidBody->IsDynamic(); }
  State CurrentState() const { return currentState; }
  /// Returns the point where the line from `from` in this direction crosses the lower edge of `topRow`.
  static Engine::Vec2 ArrivalAtTopRow(const Engine::Collider& topRow, Engine::Vec2 from,
                                      Engine::Vec2 direction);
  /// If `collidable` is false, shots pass through the bubble.
  void SetCollidable(bool collidable);

  void Created() override;
  void PhysicsStep() override;
  void Contact(Engine::Collider& other) override;

 private:
  void PrepareForLaunching();
  void Launched(Engine::Vec2 direction, float power);
  void StopMovementAndDeactivate();
  void Drop();
  void StopDropping();
  void Clear();
  void HitBubbleOnRack(Engine::Collider* other);
  void HitField(const Engine::Collider& other);
  void HitTopRow(const Engine::Collider& other);
  void SwitchState(State next);
  void SetColliderRadius(float radius);
  Engine::Vec2 Centre() const { return circleCollider->Centre(); }

  Engine::Asset<BubblePhysicsData> data;
  Engine::Collider* circleCollider = nullptr;
  Engine::Body* rigidBody = nullptr;
  IBubble* bubble = nullptr;
  Vexo::Physics::TriggerContentList2D* trigger = nullptr;
  int layerOnRack = 0;  // the bubble's collision layer while it hangs on the rack
  int numberOfCollisions = 0;
  State currentState = State::Inactive;
  Engine::Vec2 velocityLastFixedFrame{0};
  Engine::Vec2 positionOnLastVelocityChange{0};  // where the shot's current straight path began
};

}  // namespace QIV::Gameplay
