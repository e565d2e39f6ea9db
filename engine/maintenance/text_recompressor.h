// Converts record texts to the compression method that a copy of the infobase uses.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "common/thread.h"
#include "engine/model/infobase.h"
#include "engine/storage/encoding/text_compression.h"

namespace engine {

struct TextToConvert {
  std::vector<uint8_t> bytes;
  uint16_t compression;
};

class TextRecompressor {
 public:
  // Converts all texts to `compression`. If this compression uses a text seed, which contains common strings,
  // the seed must already be stored in `copy`.
  TextRecompressor(CInfobase& source, CInfobase& copy, uint16_t compression);
  ~TextRecompressor();

  // Uses all processor cores if there are enough texts.
  void ConvertTexts(std::span<TextToConvert> texts);

 private:
  static constexpr size_t kTextsPerThread = 64;

  void ConvertText(TextToConvert& text) const;

  CInfobase& source_;
  const uint16_t compression_;
  const storage::TextSeed* oldSeed_ = nullptr;
  const storage::TextSeed* newSeed_ = nullptr;
  std::vector<std::unique_ptr<common::CThreadPoolThread>> threads_;
};

}  // namespace engine
