// Sound samples in memory, and packed music.
#pragma once
#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

namespace Engine {

/// 16-bit stereo samples at 48 kHz, interleaved. Copies of this object share the samples, which stay in
/// memory as long as one copy exists.
class Samples {
 public:
  static constexpr int rate = 48000;

  Samples() = default;
  explicit Samples(std::vector<std::int16_t> samples)
      : owner(std::make_shared<const std::vector<std::int16_t>>(std::move(samples))),
        values(*static_cast<const std::vector<std::int16_t>*>(owner.get())) {}
  /// Doesn't copy the samples: `owner`, such as a mapped bundle, keeps them in memory.
  Samples(std::shared_ptr<const void> owner, std::span<const std::int16_t> values)
      : owner(std::move(owner)), values(values) {}

  std::span<const std::int16_t> Values() const { return values; }
  std::size_t Size() const { return values.size(); }
  explicit operator bool() const { return !values.empty(); }

 private:
  std::shared_ptr<const void> owner;
  std::span<const std::int16_t> values;
};

/// Music is packed as Vorbis; equal samples give equal bytes.
std::vector<std::byte> PackMusic(std::span<const std::int16_t> samples);
/// Returns as many samples as were packed, so that loops have no gap. Empty if the data can't be opened.
std::vector<std::int16_t> UnpackMusic(std::span<const std::byte> packed);

}  // namespace Engine
