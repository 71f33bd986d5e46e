#include "engine/render/skinned_renderer.h"

#include <gtest/gtest.h>

#include <glm/gtc/matrix_transform.hpp>

#include "engine/animate/animator.h"
#include "engine/app/test_world.h"
#include "engine/assets/bundle.h"

namespace Engine {
namespace {

/// An arm along x, with its shoulder at 1, its elbow at 2 and its hand at 3.
class Skinning : public testing::Test {
 protected:
  Skinning() {
    const Mat4 rests[] = {glm::translate(Mat4(1), {-1, 0, 0}), glm::translate(Mat4(1), {-2, 0, 0})};
    const ModelVertex vertices[3] = {};
    const PackedTone palette[1] = {};
    const std::uint16_t indices[] = {0, 1, 2};
    const auto mesh = PackedMesh::Write({.bones = rests,
                                         .palette = palette,
                                         .vertices = vertices,
                                         .indexBytes = std::as_bytes(std::span(indices))});
    BundleWriter writer;
    writer.Add("arm", "", AssetKind::Mesh, mesh);
    Assets::Add("models", BundleFile::Open(writer.Pack()));
  }
  /// Returns where the hand is now, in the arm's own space. It belongs to the bone of the elbow.
  static Vec3 HandPosition(SceneObject& arm, const char* pathOfElbow = "Elbow") {
    return arm.Get<SkinnedRenderer>()->MovedByBone(*arm.Find(pathOfElbow), /*point=*/{3, 0, 0});
  }

  TestWorld world;
};

// At rest, the arm lies along x, with its shoulder at 1, its elbow at 2 and its hand at 3.
TEST_F(Skinning, BonesBendAlikeAsNestedObjectsAndAsOffsetsFromTheRestPose) {
  SceneObject& nested = world.Place(
      "Arm pos=5,6,7 turn=0,40,0 scale=2 +SkinnedRenderer mesh=arm bones=[Shoulder Shoulder/Elbow]\n"
      "  Shoulder pos=1,0,0 turn=0,0,90\n"
      "    Elbow pos=1,0,0 turn=0,0,90 scale=2\n");
  // `parents` has the index of each bone's parent: none for the shoulder, and the shoulder for the elbow.
  SceneObject& offsets = world.Place(
      "Arm pos=5,6,7 +SkinnedRenderer mesh=arm bones=[Shoulder Elbow] parents=[-1 0]\n"
      "  Shoulder turn=0,0,90\n"
      "  Elbow turn=0,0,90 scale=2\n");

  // In the arm's own space, the shoulder stays at 1,0. It turns the upper arm up, so the elbow is at 1,1. The
  // elbow turns the lower arm back to the left, and doubles its length of 1.
  const Vec3 bentHand(1 - 2 * 1, 1, 0);
  EXPECT_LT(glm::distance(HandPosition(nested, /*pathOfElbow=*/"Shoulder/Elbow"), bentHand), 1e-4f);
  EXPECT_LT(glm::distance(HandPosition(offsets), bentHand), 1e-4f);

  offsets.GetTransform().SetLocalScale(0);
  EXPECT_LT(glm::distance(HandPosition(offsets), bentHand), 1e-4f)
      << "an arm that has shrunk to nothing must still know its pose";
}

// At rest, the arm lies along x, with its shoulder at 1, its elbow at 2 and its hand at 3.
TEST_F(Skinning, AClipResetsTheBonesThatOnlyTheClipBeforeHasTurned) {
  Assets::AddText({{"Moves.tree",
                    "+Machine\n  trigger Go\n"
                    "  state Raised clip=Raised\n    to Bent when=Go\n  state Bent clip=Bent\n"
                    "  clip Rest\n    Shoulder turn 0=0,0,0\n    Elbow turn 0=0,0,0\n"
                    "  clip Raised from=Rest\n    Shoulder turn 0=0,0,90\n"
                    "  clip Bent from=Rest\n    Elbow turn 0=0,0,90\n"}});
  SceneObject& arm = world.Place(
      "Arm +Animator machine=Moves +SkinnedRenderer mesh=arm bones=[Shoulder Elbow] parents=[-1 0]\n"
      "  Shoulder\n  Elbow\n");
  world.Step();
  EXPECT_LT(glm::distance(HandPosition(arm), Vec3(1, 2, 0)), 1e-4f) << "the whole arm must point up";
  arm.Get<Animator>()->SetTrigger("Go");
  world.Step();
  EXPECT_LT(glm::distance(HandPosition(arm), Vec3(2, 1, 0)), 1e-4f) << "only the lower arm must point up";
}

}  // namespace
}  // namespace Engine
