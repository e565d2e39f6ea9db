// Changes a byte in a random page of an infobase, and corrects the page's checksum, so that the damage isn't
// detected when the page is read
#pragma once

#include <cstdint>
#include <iterator>
#include <string>

#include "engine/storage/infobase_file/page_checksum.h"

// `random()` must return a random number. Returns the offset of the changed byte.
template <class Random>
std::string ForgePage(Random& random, std::string& file) {
  constexpr uint64_t kPage = 4096;
  if (file.size() < 2 * kPage) return "too short";
  const auto number = static_cast<uint32_t>(1 + random() % (file.size() / kPage - 1));
  auto* page = reinterpret_cast<uint8_t*>(&file[number * kPage]);
  size_t at = random() % (random() % 2 ? kPage : 64);
  if (at == 2 || at == 3) at = 4;
  const uint8_t values[] = {0, 0xFF, static_cast<uint8_t>(page[at] + 1), static_cast<uint8_t>(random())};
  page[at] = values[random() % std::size(values)];
  const uint32_t fileId = common::LoadLittleEndian<uint32_t>(reinterpret_cast<uint8_t*>(&file[260]));
  common::StoreLittleEndian(
      page + 2, storage::ComputePageChecksum({page + 4, kPage - 4}, static_cast<uint16_t>(fileId + number)));
  return std::to_string(number * kPage + at);
}
