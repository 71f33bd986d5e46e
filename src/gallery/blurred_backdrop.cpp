// A popup's background: a blurred picture of what the camera saw as it opened.
#include "engine/render/blur.h"
#include "engine/render/camera.h"
#include "engine/ui/image.h"

namespace Gallery {

using namespace Engine;

namespace {
class BlurredBackdrop : public Behaviour {
 public:
  static void Describe(Description<BlurredBackdrop>& d) {
    d.Base<Behaviour>().Fields<&BlurredBackdrop::camera>().FieldsFromSameObject<&BlurredBackdrop::image>();
  }
  /// Renders the camera once with its blur effect, and shows the result as an image.
  void Started() override {
    Blur& blur = *camera->Get<Blur>();
    const auto target = RenderTarget::Borrow(camera->Width(), camera->Height());
    blur.SetEnabled(true);
    camera->SetTarget(target.get());
    camera->Render();
    camera->SetTarget(nullptr);
    blur.SetEnabled(false);
    image->SetTexture(MakeAsset<Texture>(target->Read(0, 0, target->Width(), target->Height())));
  }

 private:
  Ref<Camera> camera;
  Ref<RawImage> image;
};
ENGINE_REGISTER(BlurredBackdrop);
}  // namespace

}  // namespace Gallery
