// How the file of an infobase is protected.
#pragma once

#include "common/byte_reader_and_writer.h"
#include "engine/model/infobase.h"

namespace engine {

// Returns the flags in the cipher header (engine/storage/infobase_file/page_encryption.h). If they are 0,
// anybody can open the infobase.
inline uint16_t GetProtectionFlags(const CInfobase& infobase) {
  return common::LoadLittleEndian<uint16_t>(&infobase.GetView().GetInfo().cipherHeader[2]);
}

}  // namespace engine
