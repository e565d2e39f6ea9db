// Pass phrases and the encryption of pages.
//
// Cipher header, in the file's info block:
//     0  u16 1027    2  u16 flags: 1 protected by a pass phrase, 2 pages encrypted    4  8 key salt
//    12  8 verification block   20  u16 1 when a page key follows   22  8 page IV   30  8 page key, wrapped
//    38  10 zero
// Pass-phrase block, kept in memory and handed to shadows:
//     0  u16 512    2  u16 2    4  16 digest of the pass phrase XOR salt    20  8 salt    28  38 zero
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "common/bytes.h"
#include "common/krypto.h"
#include "language/enu/strings.h"

namespace storage {

using TAV_CIPHER = std::array<uint8_t, 48>;
constexpr uint16_t kCipherVersion = 1027;
constexpr uint16_t kProtected = 1, kEncrypted = 2;  // flags
inline uint16_t GetCipherVersion(const TAV_CIPHER& header) {
  return common::LoadLittleEndian<uint16_t>(&header[0]);
}
inline uint16_t GetCipherFlags(const TAV_CIPHER& header) {
  return common::LoadLittleEndian<uint16_t>(&header[2]);
}

using tagTAVSECURE_PASSBLK = std::array<uint8_t, 66>;  // version 0: none

// Results of the operations on pass phrases. The large ones are the numbers of their messages.
enum CipherResult : int32_t {
  kCipherDone = 0,
  kCipherFailed = 1,
  kNoPassPhrase = 2,
  kWrongPassPhrase = msg::kWrongPassPhrase,
  kRightsManaged = msg::kCannotChangePassPhrase,
  kKeepPassPhrase = msg::kCannotRemovePassPhrase,
  kNewerSecurity = msg::kNewerSecurity,
};

// What somebody who creates or opens a file wants of its security.
struct ENCRYPTIONINFO {
  int32_t mode = 0;  // 0 none, 1 pass phrase, 2 or 3 pass phrase and encrypted pages
  std::string passPhrase;
  int32_t parentMode = 0;  // not 0: the settings come from a master
  TAV_CIPHER parentHeader{};
  bool modeFromParent = false;
  tagTAVSECURE_PASSBLK parentBlock{};
  std::array<uint8_t, 16> rightsServerFields{};  // passed on as they are
};

struct TAVUSERSESSIONRIGHTS {
  uint32_t privileges = 0xFFFFFFFF;
  uint32_t secondPrivileges = 0;
  std::string userName;
  bool granted = true;
};

// The cipher of one open file. Until it is set up it changes nothing.
class PFCipher {
 public:
  using PageKey = std::array<uint8_t, 8>;

  // Protects the header of a new file, whose version and flags are set, by the phrase or by its parent's
  // block.
  static CipherResult BuildSecureTavHeaderData(TAV_CIPHER& header, const std::string& phrase,
                                               const tagTAVSECURE_PASSBLK* parent,
                                               tagTAVSECURE_PASSBLK& block, PageKey& pageKey);
  // Whether the block opens the file; with encrypted pages their key comes out too.
  static CipherResult EvaluateSecureTavHeaderPassword(const TAV_CIPHER& header,
                                                      const tagTAVSECURE_PASSBLK& block, PageKey& pageKey);
  // Keeps the page key, so that no page changes. An empty new phrase takes the protection away.
  static CipherResult ChangeTavPasswordHdr(TAV_CIPHER& header, const std::string& oldPhrase,
                                           const std::string& newPhrase, tagTAVSECURE_PASSBLK& block);
  static CipherResult CreateTavPassBlk(const std::string& phrase, tagTAVSECURE_PASSBLK& block);
  static bool ValidateTavPassAndPassBlk(const tagTAVSECURE_PASSBLK& block, const std::string& phrase);

  void SetupCipher(const TAV_CIPHER& header, const PageKey& key);
  bool IsSetUp() const { return cipher_.has_value(); }
  bool IsForHeader(const TAV_CIPHER& header) const;  // reads the pages of the file that has this header
  // In place, a multiple of 8 bytes; each call is one message.
  void Encrypt(uint8_t* data, size_t count) const;
  void Decrypt(uint8_t* data, size_t count) const;
  // Stands for a text where only equality counts. Without the key nobody can tell which.
  std::string HashName(const std::string& name) const;

 private:
  std::optional<common::KREng> cipher_;
  std::array<uint8_t, 8> pageIV_{};
};

// Decides for rights-managed files who may open them, and with which privileges.
class RightsServer {
 public:
  struct AccessRequest {
    std::array<uint8_t, 16> identity;  // replica ID, file ID
    common::Bytes infoBlock;           // 144 bytes
    std::string fileName;
    std::array<uint8_t, 16> fields;
    std::string passPhrase;
  };
  struct AccessGrant {
    uintptr_t ticket = 0;
    uint32_t privileges = 0;
    uint32_t secondPrivileges = 0;
    std::string userName;
    tagTAVSECURE_PASSBLK block{};  // version 528: the pass phrase itself, from byte 2
  };
  virtual ~RightsServer() = default;
  virtual AccessGrant RequestAccess(
      const AccessRequest& request) = 0;  // a refusal is thrown with TAV_REFUSED
  virtual void ReleaseTicket(uintptr_t ticket) noexcept = 0;
};
// Loads the server when a file first needs it; throws when it can't. Null: there is none.
using RightsServerLoader = std::unique_ptr<RightsServer> (*)();
void SetRightsServerLoader(RightsServerLoader loader);
std::unique_ptr<RightsServer> CreateRightsServer();

}  // namespace storage
