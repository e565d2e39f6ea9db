// Character and paragraph formats as an infobase stores them with its definitions.
#pragma once

#include <array>
#include <cstdint>

#include "common/bytes.h"
#include "common/txr.h"

namespace engine {

class CInfobase;

using tagTXRCHAR = std::array<uint8_t, 51>;
using FormatRecord = std::array<uint8_t, 262>;

tagTXRCHAR SrvMgr_SrvToTxrChar(const tagTAVCHARA& character);
// Leaves the caller's size word.
void SrvMgr_TxrToSrvChar(const tagTXRCHAR& stored, tagTAVCHARA& character);

// What a level or a paragraph style is: its character format, paragraph format and style.
FormatRecord EncodeFormat(const tagTAVSTYLE& style, const tagTAVPARA& para, const tagTAVCHARA& character);
// Leaves the callers' size words. The infobase tells whether the style that follows still exists.
void DecodeFormat(CInfobase& infobase, const FormatRecord& stored, tagTAVSTYLE& style, tagTAVPARA& para,
                  tagTAVCHARA& character);

// Clients' records, whose size words, and with `whole` all bits of their masks, must be as they should.
// Throws msg::kInvalidData.
void CheckFormat(const tagTAVCHARA* character);
void CheckFormat(const tagTAVSTYLE* style, const tagTAVPARA* para, const tagTAVCHARA* character,
                 bool requireAllMasks);

// A stored record that is too short is damage: msg::kInvalidResourceSize.
template <size_t N>
std::array<uint8_t, N> ReadStoredFormat(common::Bytes stored);

}  // namespace engine
