#include "common/unique_id_compression.h"

namespace common {
namespace {

constexpr uint32_t kFirstFullWord = 0x204080;  // the smallest number that doesn't fit into three groups of
                                               // seven bits

// Writes a number in groups of seven bits, starting with the highest bits. All groups except the last have
// the high bit set. Each number has only one encoding: one group stores 0 to 127, two groups store 128 to
// 16511, and so on.
uint8_t* WriteNumber(uint8_t* out, uint32_t value) {
  uint8_t groups[3];
  size_t count = 0;
  groups[count++] = value & 0x7F;
  while (value >= 0x80) {
    value = (value >> 7) - 1;
    groups[count++] = static_cast<uint8_t>(value | 0x80);
  }
  while (count > 0) *out++ = groups[--count];
  return out;
}

bool ReadNumber(Bytes& in, uint32_t& value) {
  value = 0;
  for (bool first = true;; first = false) {
    if (in.empty()) return false;
    const uint8_t byte = in.front();
    in = in.subspan(1);
    value = first ? byte & 0x7Fu : ((value + 1) << 7) + (byte & 0x7Fu);
    if (byte < 0x80) return true;
  }
}

bool ReadWord(Bytes& in, int code, uint32_t& word) {
  word = 0;
  if (code == 2) return ReadNumber(in, word);
  if (code != 1) return true;
  if (in.size() < 4) return false;
  word = LoadLittleEndian<uint32_t>(in.data());
  in = in.subspan(4);
  return true;
}

}  // namespace

uint8_t* Srv_CompressID(uint8_t* out, const STAVID& id) {
  uint8_t& codes = *out++;
  codes = 0;
  int shift = 0;
  for (const uint32_t word : {id.serial, id.second, id.replicaLow, id.replicaHigh}) {
    if (word >= kFirstFullWord) {
      codes = static_cast<uint8_t>(codes | 1 << shift);
      StoreLittleEndian(out, word);
      out += 4;
    } else if (word != 0) {
      codes = static_cast<uint8_t>(codes | 2 << shift);
      out = WriteNumber(out, word);
    }
    shift += 2;
  }
  return out;
}

bool Srv_DecompressID(Bytes& in, STAVID& id) {
  if (!in.empty()) {
    const uint8_t codes = in.front();
    in = in.subspan(1);
    if (ReadWord(in, codes & 3, id.serial) && ReadWord(in, codes >> 2 & 3, id.second) &&
        ReadWord(in, codes >> 4 & 3, id.replicaLow) && ReadWord(in, codes >> 6, id.replicaHigh)) {
      return true;
    }
  }
  in = {};
  id = {};
  return false;
}

}  // namespace common
