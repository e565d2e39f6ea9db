// How an infobase's own file is protected.
#pragma once

#include "common/bytes.h"
#include "engine/model/infobase.h"

namespace engine {

// The flags of its cipher header (engine/storage/pages/page_cipher.h); 0 when anybody may open it.
inline uint16_t GetProtectionFlags(const CInfobase& infobase) {
  return common::LoadLittleEndian<uint16_t>(&infobase.GetView().GetInfo().cipherHeader[2]);
}

}  // namespace engine
