// The short form of an ID, as record text and the client interface carry it.
//
//   1      four 2-bit codes, the first word's in the lowest bits: 0 the word is 0, 1 four bytes follow,
//          2 a number of one to three bytes follows, 3 never written, read as 0
//   0-16   the bytes of the four words in their order
#pragma once

#include "common/bytes.h"
#include "common/tavid.h"

namespace common {

constexpr size_t kMaxCompressedId = 17;

// Returns the address behind the last byte written, at most `kMaxCompressedId` bytes on.
uint8_t* Srv_CompressID(uint8_t* out, const STAVID& id);

// Takes an ID off the front of `in`. False where the bytes end inside it: then the ID is none and `in` empty.
bool Srv_DecompressID(Bytes& in, STAVID& id);

}  // namespace common
