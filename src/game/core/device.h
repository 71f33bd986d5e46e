// Reads the screen's resolution, density and aspect ratio.
#pragma once
#include "engine/render/screen.h"

namespace Vexo::Device {

struct DeviceInfo {
  bool fps60 = true;
  Engine::Vec2 resolution{0}, renderedPixels{0}, renderedPixelsZoom{0};
  Engine::Vec2 pysicalScreenSize{14.82f, 8.33f};  // centimetres; a fixed value, not measured
  float aspectRatio = 0;                          // width / height
  float pysicalScreenSizeDiagonal = 17;
  float dpi = 0;
};

inline DeviceInfo GetDeviceInfo() {
  using Engine::Screen;
  return {.resolution = Engine::Vec2(Screen::Width(), Screen::Height()),
          .aspectRatio = Screen::Aspect(),
          .dpi = Screen::Density()};
}
inline float RetriveDeviceDPI() { return GetDeviceInfo().dpi; }
inline float CalculateDeviceDPI() { return GetDeviceInfo().dpi; }
inline bool IsPowerfullEnoughFor60FPS() { return GetDeviceInfo().fps60; }
inline float GetAspectRatio() { return GetDeviceInfo().aspectRatio; }

}  // namespace Vexo::Device
