/*
 * Unpacks texts with their old compression and packs them with the new one, spread over several
 * threads. ConvertTexts prepares the old seed, starts the helpers and works alongside them until
 * no text is left. The helper threads and the seeds are kept for later batches, so calls on one
 * object must not overlap.
 */
#include "engine/maintenance/text_recompressor.h"

#include <algorithm>
#include <atomic>
#include <exception>
#include <mutex>
#include <thread>

#include "engine/model/stored_compression_table.h"

namespace engine {

using storage::TextMode;

TextRecompressor::TextRecompressor(CInfobase& source, CInfobase& copy, uint16_t compression)
    : source_(source), compression_(compression) {
  if (static_cast<TextMode>(compression) == TextMode::WithSeed) newSeed_ = &GetTextSeed(copy);
}
TextRecompressor::~TextRecompressor() = default;

void TextRecompressor::ConvertText(TextToConvert& text) const {
  const std::vector<uint8_t> plain =
      storage::UnpackText(static_cast<TextMode>(text.compression), std::move(text.bytes), oldSeed_);
  text.bytes = storage::PackText(static_cast<TextMode>(compression_), plain,
                                 storage::LiteralCoding::Compressed, newSeed_);
  text.compression = compression_;
}

void TextRecompressor::ConvertTexts(std::span<TextToConvert> texts) {
  const auto hasSeed = [](const TextToConvert& text) {
    return static_cast<TextMode>(text.compression) == TextMode::WithSeed;
  };
  // Loaded before the threads start, which then only read the pointer.
  if (!oldSeed_ && std::any_of(texts.begin(), texts.end(), hasSeed)) oldSeed_ = &GetTextSeed(source_);

  std::atomic<size_t> next = 0;
  std::mutex mutex;
  std::exception_ptr failure;
  const auto work = [&] {
    try {
      // The atomic counter gives each index to exactly one thread.
      for (size_t i; (i = next++) < texts.size();) ConvertText(texts[i]);
    } catch (...) {
      const std::lock_guard lock(mutex);
      // An exception must not leave a helper thread. If several threads fail, the last exception
      // stored is the one rethrown.
      failure = std::current_exception();
    }
  };
  // 200 texts on 8 cores get min(3, 7) = 3 helpers. Fewer than 64 texts get none, and neither does
  // an unknown core count, which is reported as 0.
  const size_t helpers =
      std::min<size_t>(texts.size() / kTextsPerThread, std::max(1u, std::thread::hardware_concurrency()) - 1);
  while (threads_.size() < helpers) threads_.push_back(std::make_unique<common::CThreadPoolThread>());
  size_t started = 0;
  try {
    for (; started < helpers; ++started) threads_[started]->Start(work);
  } catch (const std::exception&) {  // continue with fewer threads
  }
  // The calling thread takes texts too, so the batch is processed even without helpers.
  work();
  // The jobs refer to local variables of this call, so it must wait for them before it returns or
  // throws.
  for (size_t i = 0; i < started; ++i) threads_[i]->WaitForJobs();
  if (failure) std::rethrow_exception(failure);
}

}  // namespace engine
