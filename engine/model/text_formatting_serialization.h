// Converts character and paragraph formats to the form in which an infobase stores them, and back.
#pragma once

#include <array>
#include <cstdint>

#include "common/byte_reader_and_writer.h"
#include "common/txr.h"

namespace engine {

class CInfobase;

using tagTXRCHAR = std::array<uint8_t, 51>;
using FormatRecord = std::array<uint8_t, 262>;

tagTXRCHAR SrvMgr_SrvToTxrChar(const tagTAVCHARA& character);
// Converts a stored format. Doesn't change `character.size`.
void SrvMgr_TxrToSrvChar(const tagTXRCHAR& storedFormat, tagTAVCHARA& character);

// Converts the format of a level or paragraph style to the form in which it is stored. `style` specifies the
// style of the next paragraph.
FormatRecord EncodeFormat(const tagTAVSTYLE& style, const tagTAVPARA& paragraph,
                          const tagTAVCHARA& character);
// Converts a stored format. Doesn't change the `size` members. The infobase is needed to check whether the
// style of the next paragraph still exists.
void DecodeFormat(CInfobase& infobase, const FormatRecord& storedFormat, tagTAVSTYLE& style,
                  tagTAVPARA& paragraph, tagTAVCHARA& character);

// These functions check the formats that a client has passed. They throw msg::kInvalidData if a format is
// missing or has a wrong `size`. If `requireAllMasks` is true, all bits of the masks must be set as well.
void CheckFormat(const tagTAVCHARA* character);
void CheckFormat(const tagTAVSTYLE* style, const tagTAVPARA* paragraph, const tagTAVCHARA* character,
                 bool requireAllMasks);

// Copies a stored format to an array. Throws msg::kInvalidResourceSize if the stored format is too short,
// because the infobase is damaged in this case.
template <size_t N>
std::array<uint8_t, N> ReadStoredFormat(common::Bytes stored);

}  // namespace engine
