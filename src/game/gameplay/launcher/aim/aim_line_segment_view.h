// A straight piece of the aim line.
#pragma once
#include "engine/render/particle_system.h"
#include "game/ui/rendering/line_2d.h"
#include "game/ui/rendering/material_property_setter.h"

namespace QIV::Gameplay {

/// Sets the aim line's colour in its current material.
class LineRendererBaseColorUpdater : public Vexo::MaterialPropertySetter {
 public:
  static void Describe(Engine::Description<LineRendererBaseColorUpdater>& d) {
    d.Base<MaterialPropertySetter>();
  }
  using MaterialPropertySetter::ApplyColor;
  virtual void ApplyColor(Engine::Colour color, const Engine::Asset<Engine::Material>& lineMaterial);
};

}  // namespace QIV::Gameplay

namespace com::kvib::qiv::view {

/// Shows a piece of the aim line. It ends in sparks where the line bounces, and the last piece fades out.
class AimLineSegmentView : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<AimLineSegmentView>& d);

  void ResetLineSegment();
  void SetLinePoints(const Vexo::Line2D::Line2DPoint& start, const Vexo::Line2D::Line2DPoint& end,
                     bool isLastLineSegment);
  /// Changes the colour of the whole line, because all its pieces share one material.
  void UpdateColor(Engine::Colour color);
  void SetOpacity(float opacity) { lineRenderer->GetMeshRenderer().SetColour({1, 1, 1, opacity}); }
  void UpdateMaterial(Engine::Asset<Engine::Material> material);

 private:
  Engine::Ref<Vexo::Line2D::Line2DRenderer> lineRenderer;
  Engine::Ref<QIV::Gameplay::LineRendererBaseColorUpdater> colorUpdater;
  Engine::Ref<Engine::ParticleSystem> lineEndEffect, lineEndEffectStar;
};

}  // namespace com::kvib::qiv::view

namespace QIV {
using com::kvib::qiv::view::AimLineSegmentView;
}
