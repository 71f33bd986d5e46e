/*
 * Converts interleaved stereo samples to an Ogg Vorbis stream in memory and back. On packing, the
 * encoder turns blocks of samples into packets, the Ogg stream gathers these into pages, and the
 * pages are appended to the result. On unpacking, vorbisfile pulls the bytes through callbacks
 * that treat them as a file, and decodes them into an array sized beforehand.
 */
#include <vorbis/vorbisenc.h>
#include <vorbis/vorbisfile.h>

#include <algorithm>
#include <cstring>
#include <stdexcept>

#include "engine/audio/samples.h"

namespace Engine {

namespace {
constexpr float quality = 0.4f;
// A frame is one left and one right sample, so a full block takes 2048 values.
constexpr std::size_t framesPerBlock = 1024;

/// Lets the Vorbis library read packed bytes like a file.
struct PackedFile {
  std::span<const std::byte> bytes;
  std::size_t position = 0;

  // Works like fread: near the end it copies fewer bytes, and at the end none, which tells the
  // library that the file is over.
  static std::size_t Read(void* to, std::size_t size, std::size_t count, void* self) {
    auto& s = *static_cast<PackedFile*>(self);
    const std::size_t bytes = std::min(size * count, s.bytes.size() - s.position);
    if (bytes) std::memcpy(to, s.bytes.data() + s.position, bytes);
    s.position += bytes;
    return bytes / size;
  }
  static int Seek(void* self, ogg_int64_t offset, int from) {
    auto& s = *static_cast<PackedFile*>(self);
    const auto base =
        from == SEEK_SET ? 0 : static_cast<ogg_int64_t>(from == SEEK_CUR ? s.position : s.bytes.size());
    const ogg_int64_t to = base + offset;
    // The end itself is allowed, as the library seeks there to find the length. A position beyond
    // it would make the subtraction in Read wrap around.
    if (to < 0 || to > static_cast<ogg_int64_t>(s.bytes.size())) return -1;
    s.position = static_cast<std::size_t>(to);
    return 0;
  }
  static long Tell(void* self) { return static_cast<long>(static_cast<PackedFile*>(self)->position); }
};
}  // namespace

std::vector<std::byte> PackMusic(std::span<const std::int16_t> samples) {
  std::vector<std::byte> packed;
  // A page's header and body are separate buffers that the Ogg stream reuses, so they are copied
  // at once.
  const auto appendPage = [&](const ogg_page& page) {
    for (auto [data, length] : {std::pair{page.header, page.header_len}, std::pair{page.body, page.body_len}})
      packed.insert(packed.end(), reinterpret_cast<std::byte*>(data),
                    reinterpret_cast<std::byte*>(data) + length);
  };
  vorbis_info info;
  vorbis_info_init(&info);
  if (vorbis_encode_init_vbr(&info, /*channels=*/2, Samples::rate, quality))
    throw std::runtime_error("can't start the Vorbis encoder");
  vorbis_comment comment;
  vorbis_comment_init(&comment);
  vorbis_dsp_state state;
  vorbis_analysis_init(&state, &info);
  vorbis_block block;
  vorbis_block_init(&state, &block);
  ogg_stream_state stream;
  // The serial number is fixed, as a random one would make the bytes differ between runs.
  ogg_stream_init(&stream, /*serialno=*/1);
  ogg_packet packet, commentPacket, codebookPacket;
  ogg_page page;
  vorbis_analysis_headerout(&state, &comment, &packet, &commentPacket, &codebookPacket);
  for (ogg_packet* p : {&packet, &commentPacket, &codebookPacket}) ogg_stream_packetin(&stream, p);
  // The music must begin on a page of its own, so this also writes pages that aren't full.
  while (ogg_stream_flush(&stream, &page)) appendPage(page);
  // Runs until the last page has come out. 5000 samples are sent as 1024, 1024, 452 and then 0
  // frames.
  for (std::size_t position = 0; !ogg_page_eos(&page);) {
    const std::size_t frames = std::min((samples.size() - position) / 2, framesPerBlock);
    float** channels = vorbis_analysis_buffer(&state, static_cast<int>(frames));
    for (std::size_t i = 0; i < frames; ++i, position += 2)
      for (std::size_t channel : {0, 1})
        channels[channel][i] = static_cast<float>(samples[position + channel]) / 32768;
    vorbis_analysis_wrote(&state, static_cast<int>(frames));  // 0 frames end the stream
    // The encoder holds samples back until they suffice for a block, so one pass may give no block
    // or several.
    while (vorbis_analysis_blockout(&state, &block) == 1) {
      vorbis_analysis(&block, nullptr);
      vorbis_bitrate_addblock(&block);
      while (vorbis_bitrate_flushpacket(&state, &packet)) {
        ogg_stream_packetin(&stream, &packet);
        while (ogg_stream_pageout(&stream, &page)) appendPage(page);
      }
    }
  }
  // `info` is cleared last, since the encoder state refers to it.
  ogg_stream_clear(&stream);
  vorbis_block_clear(&block);
  vorbis_dsp_clear(&state);
  vorbis_comment_clear(&comment);
  vorbis_info_clear(&info);
  return packed;
}

std::vector<std::int16_t> UnpackMusic(std::span<const std::byte> packed) {
  PackedFile source{packed};
  OggVorbis_File file;
  if (ov_open_callbacks(&source, &file, nullptr, 0,
                        {&PackedFile::Read, &PackedFile::Seek, nullptr, &PackedFile::Tell}))
    return {};  // not an Ogg Vorbis file
  // -1: of the whole file. Each moment has two samples, left and right.
  std::vector<std::int16_t> samples(static_cast<std::size_t>(ov_pcm_total(&file, -1)) * 2);
  for (std::size_t samplesRead = 0; samplesRead < samples.size();) {  // ov_read returns only a part each time
    // Two bytes for each sample still to come, so that ov_read can't write past the array. The cap
    // keeps the number within an int.
    const std::size_t maxBytes = std::min<std::size_t>((samples.size() - samplesRead) * 2, 65536);
    auto* to = reinterpret_cast<char*>(samples.data() + samplesRead);
    const long bytes =
        ov_read(&file, to, static_cast<int>(maxBytes), /*bigendianp=*/0, /*word=*/2, /*sgned=*/1,
                /*bitstream=*/nullptr);
    if (bytes <= 0) break;  // damaged: the rest stays silent
    samplesRead += static_cast<std::size_t>(bytes) / 2;
  }
  ov_clear(&file);
  return samples;
}

}  // namespace Engine
