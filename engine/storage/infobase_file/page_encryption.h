// Pass phrases and the encryption of pages.
//
// The cipher header is part of the info region in the header of a file:
//   offset  size
//        0     2  version, always 1027
//        2     2  flags: 1 = protected by a pass phrase, 2 = pages are encrypted
//        4     8  salt for the key that is derived from the pass phrase
//       12     8  known text, encrypted with this key, to check the pass phrase
//       20     2  1 if a page key follows
//       22     8  initialization vector for encrypting pages
//       30     8  page key, encrypted with the key from the pass phrase
//       38    10  zero
//
// The pass-phrase block is kept in memory, and passed on to shadows of the file (files with a reader's
// notes):
//   offset  size
//        0     2  version, always 512
//        2     2  always 2
//        4    16  MD5 digest of the pass phrase, XORed with the salt
//       20     8  salt
//       28    38  zero
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "common/byte_reader_and_writer.h"
#include "common/cryptography.h"
#include "language/enu/strings.h"

namespace storage {

using TAV_CIPHER = std::array<uint8_t, 48>;
constexpr uint16_t kCipherVersion = 1027;
constexpr uint16_t kProtected = 1, kEncrypted = 2;  // flags in the cipher header
inline uint16_t GetCipherVersion(const TAV_CIPHER& header) {
  return common::LoadLittleEndian<uint16_t>(&header[0]);
}
inline uint16_t GetCipherFlags(const TAV_CIPHER& header) {
  return common::LoadLittleEndian<uint16_t>(&header[2]);
}

// The pass-phrase block. Version 0 means that there is no pass phrase.
using tagTAVSECURE_PASSBLK = std::array<uint8_t, 66>;

// Results of functions that use pass phrases. kWrongPassPhrase and all values after it are the numbers of
// error messages.
enum CipherResult : int32_t {
  kCipherDone = 0,
  kCipherFailed = 1,
  kNoPassPhrase = 2,
  kWrongPassPhrase = msg::kWrongPassPhrase,
  kRightsManaged = msg::kCannotChangePassPhrase,
  kKeepPassPhrase = msg::kCannotRemovePassPhrase,
  kNewerSecurity = msg::kNewerSecurity,
};

// The security settings for a file that is being created or opened.
struct ENCRYPTIONINFO {
  int32_t mode = 0;  // 0: none; 1: pass phrase; 2 or 3: pass phrase and encrypted pages
  std::string passPhrase;
  int32_t parentMode = 0;  // not 0: the pass phrase comes from another file (`parentHeader`, `parentBlock`)
  TAV_CIPHER parentHeader{};
  bool modeFromParent = false;
  tagTAVSECURE_PASSBLK parentBlock{};
  std::array<uint8_t, 16> rightsServerFields{};  // passed to the rights server without changes
};

struct TAVUSERSESSIONRIGHTS {
  uint32_t privileges = 0xFFFFFFFF;
  uint32_t secondPrivileges = 0;
  std::string userName;
  bool granted = true;
};

// Encrypts and decrypts the data of one open file. Before `SetupCipher` is called, data is left unchanged.
class PFCipher {
 public:
  using PageKey = std::array<uint8_t, 8>;

  // Protects a new file with a pass phrase. If `parent` is given, this pass-phrase block of another infobase
  // is used instead of `phrase`. The version and the flags in the header must already be set.
  static CipherResult BuildSecureTavHeaderData(TAV_CIPHER& header, const std::string& phrase,
                                               const tagTAVSECURE_PASSBLK* parent,
                                               tagTAVSECURE_PASSBLK& block, PageKey& pageKey);
  // Checks whether the pass phrase in `block` opens the file with this header. If the pages are encrypted,
  // this also decrypts the page key.
  static CipherResult EvaluateSecureTavHeaderPassword(const TAV_CIPHER& header,
                                                      const tagTAVSECURE_PASSBLK& block, PageKey& pageKey);
  // Changes the pass phrase. The page key stays the same, so the pages don't have to be encrypted again. An
  // empty new pass phrase removes the protection.
  static CipherResult ChangeTavPasswordHdr(TAV_CIPHER& header, const std::string& oldPhrase,
                                           const std::string& newPhrase, tagTAVSECURE_PASSBLK& block);
  static CipherResult CreateTavPassBlk(const std::string& phrase, tagTAVSECURE_PASSBLK& block);
  static bool ValidateTavPassAndPassBlk(const tagTAVSECURE_PASSBLK& block, const std::string& phrase);

  void SetupCipher(const TAV_CIPHER& header, const PageKey& key);
  bool IsSetUp() const { return cipher_.has_value(); }
  // Reports whether this cipher can decrypt the pages of the file with this header.
  bool MatchesHeader(const TAV_CIPHER& header) const;
  // These functions encrypt and decrypt data in place. `count` must be a multiple of 8. Data must be
  // decrypted in the same portions in which it was encrypted.
  void Encrypt(uint8_t* data, size_t count) const;
  void Decrypt(uint8_t* data, size_t count) const;
  // Returns a string that can be stored and compared instead of the name. In encrypted files, this is a hash
  // from which the name can't be recovered without the key. In all other files, it is the name itself.
  std::string HashName(const std::string& name) const;

 private:
  std::optional<common::KREng> cipher_;
  std::array<uint8_t, 8> pageIV_{};
};

// Decides who may open a file that is protected by a rights manager, and with which privileges.
class RightsServer {
 public:
  struct AccessRequest {
    std::array<uint8_t, 16> identity;  // replica ID and file ID
    common::Bytes infoBlock;           // the info region of the file's header, 144 bytes
    std::string fileName;
    std::array<uint8_t, 16> fields;
    std::string passPhrase;
  };
  struct AccessGrant {
    uintptr_t ticket = 0;
    uint32_t privileges = 0;
    uint32_t secondPrivileges = 0;
    std::string userName;
    // If the version of this block is 528, it contains the pass phrase as text, beginning at byte 2.
    tagTAVSECURE_PASSBLK block{};
  };
  virtual ~RightsServer() = default;
  // Throws an error with the code TAV_REFUSED if access is denied.
  virtual AccessGrant RequestAccess(const AccessRequest& request) = 0;
  virtual void ReleaseTicket(uintptr_t ticket) noexcept = 0;
};
// Loads the rights server. This function is called when a file needs the server, and throws if the server
// can't be loaded. If the function is null, there is no rights server.
using RightsServerLoader = std::unique_ptr<RightsServer> (*)();
void SetRightsServerLoader(RightsServerLoader loader);
std::unique_ptr<RightsServer> CreateRightsServer();

}  // namespace storage
