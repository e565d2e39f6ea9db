// The compressed form of an ID, which is used in record text and in the client interface. An ID consists of
// four 32-bit words.
//
//    1 byte         four codes of two bits each; the code for the first word of the ID is in the lowest bits:
//                   0 the word is 0; 1 the word is stored in four bytes; 2 the word is stored as a number
//                   of one to three bytes; 3 is never written, and is read as 0
//    0 to 16 bytes  the stored words, in the order of their codes
#pragma once

#include "common/byte_reader_and_writer.h"
#include "common/tavid.h"

namespace common {

constexpr size_t kMaxCompressedId = 17;

// Writes an ID to `out` and returns the address after the last written byte. Writes at most
// `kMaxCompressedId` bytes.
uint8_t* Srv_CompressID(uint8_t* out, const STAVID& id);

// Reads an ID from the beginning of `in` and removes its bytes from `in`. If `in` ends in the middle of the
// ID, returns false and clears both the ID and `in`.
bool Srv_DecompressID(Bytes& in, STAVID& id);

}  // namespace common
