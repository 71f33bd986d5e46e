/*
 * Draws one straight piece of the aim line between two points, with sparks where the line bounces.
 * Texture repeats and fading are set for each piece, but the colour goes into the material that
 * the pieces share. UpdateColor colours whichever material the renderer has at that moment, so a
 * new material has to be set before the colour.
 */
#include "game/gameplay/launcher/aim/aim_line_segment_view.h"

// Switches to the given material first, so that the colour doesn't land in one the line used
// before. Without a material, nothing changes.
void QIV::Gameplay::LineRendererBaseColorUpdater::ApplyColor(
    Engine::Colour color, const Engine::Asset<Engine::Material>& lineMaterial) {
  if (!lineMaterial) return;
  material = lineMaterial;
  ApplyColor(color);
}

namespace com::kvib::qiv::view {

void AimLineSegmentView::Describe(Engine::Description<AimLineSegmentView>& d) {
  using A = AimLineSegmentView;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&A::lineRenderer, &A::colorUpdater, &A::lineEndEffect, &A::lineEndEffectStar>();
}

using Engine::Material, QIV::Gameplay::LineRendererBaseColorUpdater;
ENGINE_REGISTER(AimLineSegmentView, LineRendererBaseColorUpdater);

static void ShowEffect(const Engine::Ref<Engine::ParticleSystem>& effect, bool show) {
  if (effect) effect->Object().SetActive(show);
}

/// Hides this piece of the line.
void AimLineSegmentView::ResetLineSegment() {
  ShowEffect(lineEndEffect, false);
  ShowEffect(lineEndEffectStar, false);
  Object().SetActive(false);
}

void AimLineSegmentView::SetLinePoints(const Vexo::Line2D::Line2DPoint& start,
                                       const Vexo::Line2D::Line2DPoint& end, bool isLastLineSegment) {
  static const int tilingProperty = Material::Id("_MainTex_ST"), fadeProperty = Material::Id("_FadeLine");
  auto& points = lineRenderer->points;
  points.resize(2);
  points[0] = start;
  points[1] = end;
  // Repeats the texture so that it isn't stretched.
  const float repeats = glm::distance(start.pos, end.pos) / start.width;
  Engine::Properties& overrides = lineRenderer->GetMeshRenderer().Overrides();
  // A piece of length 3 and width 0.5 repeats the texture 6 times. This is an override because the
  // pieces share a material but differ in length.
  overrides.Set(tilingProperty, Engine::Vec4(1, repeats, 0, 0));
  overrides.Set(fadeProperty, isLastLineSegment ? 1.f : 0.f);
  const bool bouncesAtEnd = !isLastLineSegment;
  ShowEffect(lineEndEffect, bouncesAtEnd);
  ShowEffect(lineEndEffectStar, bouncesAtEnd);
  if (lineEndEffect && bouncesAtEnd) lineEndEffect->GetTransform().SetPosition(end.pos);
  // Shows the piece again if ResetLineSegment hid it while the path had fewer parts.
  Object().SetActive(true);
}

void AimLineSegmentView::UpdateColor(Engine::Colour color) {
  if (lineEndEffect) lineEndEffect->SetColour(color);
  if (lineEndEffectStar) lineEndEffectStar->SetColour(color);
  if (colorUpdater) colorUpdater->ApplyColor(color, lineRenderer->GetMeshRenderer().GetMaterial());
}

void AimLineSegmentView::UpdateMaterial(Engine::Asset<Material> material) {
  lineRenderer->GetMeshRenderer().SetMaterial(std::move(material));
}

}  // namespace com::kvib::qiv::view
