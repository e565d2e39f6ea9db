/*
 * Turns a pass phrase into a key that protects a file's header, and encrypts pages with a separate
 * random page key. The phrase first becomes a pass-phrase block; its digest and the salt in the
 * header then give the phrase key, which encrypts a known text and the page key. Opening a file
 * repeats this derivation and compares the known text before the page key is decrypted.
 * SetupCipher must receive that page key before Encrypt and Decrypt have any effect.
 */
#include "engine/storage/infobase_file/page_encryption.h"

#include <algorithm>
#include <atomic>
#include <cassert>
#include <cstring>
#include <vector>

namespace storage {
namespace {

using common::Bytes;
using common::LoadLittleEndian;
using common::StoreLittleEndian;

constexpr uint16_t kBlockVersion = 512;

// These values are part of the file format. With different ones, existing protected files could no longer be
// opened.
constexpr std::array<uint8_t, 8> kWrappingIV = {0x5A, 0x1C, 0xE7, 0x42, 0x90, 0x3B, 0xD8, 0x6F};
constexpr std::array<uint8_t, 8> kVerificationText = {'I', 'N', 'F', 'O', 'B', 'A', 'S', 'E'};

// These are byte offsets in the cipher header. Those on the next line apply to the pass-phrase
// block.
constexpr size_t kKeySalt = 4, kVerification = 12, kHasPageKey = 20, kPageIV = 22, kWrappedKey = 30;
constexpr size_t kDigest = 4, kDigestSalt = 20;

using PhraseKey = common::MD5Digest;

void SetFlags(TAV_CIPHER& header, uint16_t flags) {
  StoreLittleEndian(&header[2], flags);
}

Bytes TextBytes(const std::string& text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

// Combines a digest with the salt. Calling this a second time restores the original digest.
void SaltDigest(uint8_t* digest, const uint8_t* salt) {
  // The digest is twice as long as the salt, so bytes 0 and 8 are combined with the same salt
  // byte.
  for (size_t i = 0; i < sizeof(common::MD5Digest); ++i) digest[i] ^= salt[i % 8];
}

// The block's own salt is removed first, so two blocks made from the same phrase give the same key
// for a header. The header's salt makes the key differ from file to file.
bool DeriveKey(const TAV_CIPHER& header, const tagTAVSECURE_PASSBLK& block, PhraseKey& key) {
  common::MD5Digest digest;
  std::copy_n(&block[kDigest], digest.size(), digest.begin());
  SaltDigest(digest.data(), &block[kDigestSalt]);
  return common::ComputeMD5({digest, Bytes(&header[kKeySalt], 8)}, &key);
}

bool Wrap(const PhraseKey& key, const uint8_t* plain, uint8_t* wrapped) {
  return common::KREng(key, kWrappingIV).EncryptRC5(plain, wrapped, 8);
}
bool Unwrap(const PhraseKey& key, const uint8_t* wrapped, uint8_t* plain) {
  return common::KREng(key, kWrappingIV).DecryptRC5(wrapped, plain, 8);
}

// Generates a new salt, and stores the encrypted verification text in the header. Sets `key` to the key that
// is derived from the pass phrase.
CipherResult ProtectBy(const tagTAVSECURE_PASSBLK& block, TAV_CIPHER& header, PhraseKey& key) {
  // The order matters: DeriveKey reads the new salt from the header, and Wrap needs the derived
  // key. If a step fails, the header may already be changed.
  const bool done = common::GenerateRandomBytes(&header[kKeySalt], 8) && DeriveKey(header, block, key) &&
                    Wrap(key, kVerificationText.data(), &header[kVerification]);
  return done ? kCipherDone : kCipherFailed;
}

bool WrapPageKey(const PhraseKey& key, const PFCipher::PageKey& pageKey, TAV_CIPHER& header) {
  StoreLittleEndian<uint16_t>(&header[kHasPageKey], 1);
  return Wrap(key, pageKey.data(), &header[kWrappedKey]);
}

// A wrong phrase shows only in the decrypted text, which then differs from the known one.
// kCipherFailed means that hashing or decryption itself failed. A block without a phrase has
// version 0 and counts as wrong.
CipherResult Validate(const TAV_CIPHER& header, const tagTAVSECURE_PASSBLK& block, PhraseKey& key) {
  std::array<uint8_t, 8> text;
  if (LoadLittleEndian<uint16_t>(&block[0]) != kBlockVersion) return kWrongPassPhrase;
  if (!DeriveKey(header, block, key) || !Unwrap(key, &header[kVerification], text.data()))
    return kCipherFailed;
  return text == kVerificationText ? kCipherDone : kWrongPassPhrase;
}

}  // namespace

CipherResult PFCipher::CreateTavPassBlk(const std::string& phrase, tagTAVSECURE_PASSBLK& block) {
  if (phrase.empty()) return kNoPassPhrase;
  block.fill(0);
  StoreLittleEndian(&block[0], kBlockVersion);
  StoreLittleEndian<uint16_t>(&block[2], 2);
  common::MD5Digest digest;
  if (!common::ComputeMD5({TextBytes(phrase)}, &digest) ||
      !common::GenerateRandomBytes(&block[kDigestSalt], 8)) {
    return kCipherFailed;
  }
  SaltDigest(digest.data(), &block[kDigestSalt]);
  std::copy(digest.begin(), digest.end(), &block[kDigest]);
  return kCipherDone;
}

bool PFCipher::ValidateTavPassAndPassBlk(const tagTAVSECURE_PASSBLK& block, const std::string& phrase) {
  common::MD5Digest digest;
  if (LoadLittleEndian<uint16_t>(&block[0]) != kBlockVersion || phrase.empty()) return false;
  if (!common::ComputeMD5({TextBytes(phrase)}, &digest)) return false;
  SaltDigest(digest.data(), &block[kDigestSalt]);
  return std::equal(digest.begin(), digest.end(), &block[kDigest]);
}

CipherResult PFCipher::BuildSecureTavHeaderData(TAV_CIPHER& header, const std::string& phrase,
                                                const tagTAVSECURE_PASSBLK* parent,
                                                tagTAVSECURE_PASSBLK& block, PageKey& pageKey) {
  PhraseKey key;
  // The parent's block is copied with its salt, but ProtectBy still creates a new salt for this
  // header, so the two files get different phrase keys.
  if (parent) {
    block = *parent;
  } else if (CipherResult result = CreateTavPassBlk(phrase, block)) {
    return result;
  }
  if (CipherResult result = ProtectBy(block, header, key)) return result;
  if (!(GetCipherFlags(header) & kEncrypted)) return kCipherDone;
  const bool done = common::GenerateRandomBytes(pageKey.data(), pageKey.size()) &&
                    common::GenerateRandomBytes(&header[kPageIV], 8) && WrapPageKey(key, pageKey, header);
  return done ? kCipherDone : kCipherFailed;
}

CipherResult PFCipher::EvaluateSecureTavHeaderPassword(const TAV_CIPHER& header,
                                                       const tagTAVSECURE_PASSBLK& block, PageKey& pageKey) {
  // Without protection there is nothing to check, so any block is accepted. `pageKey` is then left
  // unchanged, as it is for protected files without encrypted pages.
  if (GetCipherVersion(header) != kCipherVersion || !(GetCipherFlags(header) & kProtected))
    return kCipherDone;
  PhraseKey key;
  if (CipherResult result = Validate(header, block, key)) return result;
  if (!(GetCipherFlags(header) & kEncrypted)) return kCipherDone;
  return Unwrap(key, &header[kWrappedKey], pageKey.data()) ? kCipherDone : kCipherFailed;
}

CipherResult PFCipher::ChangeTavPasswordHdr(TAV_CIPHER& header, const std::string& oldPhrase,
                                            const std::string& newPhrase, tagTAVSECURE_PASSBLK& block) {
  if (GetCipherVersion(header) != kCipherVersion)
    return GetCipherVersion(header) > kCipherVersion ? kNewerSecurity : kCipherFailed;
  // All changes are made to copies, so the caller's header and block keep their old values if a
  // later step fails.
  TAV_CIPHER changed = header;
  tagTAVSECURE_PASSBLK oldBlock{}, newBlock{};
  PageKey pageKey{};
  PhraseKey key;
  if (GetCipherFlags(header) & kProtected) {
    if (CipherResult result = CreateTavPassBlk(oldPhrase, oldBlock)) return result;
    if (CipherResult result = EvaluateSecureTavHeaderPassword(header, oldBlock, pageKey)) return result;
  }
  if (newPhrase.empty() && (GetCipherFlags(header) & kProtected)) {
    // The page key is stored only in a form encrypted with the phrase key. Without a phrase, the
    // encrypted pages could no longer be read.
    if (GetCipherFlags(header) & kEncrypted) return kKeepPassPhrase;
    SetFlags(changed, 0);
    // Clears the salt and the verification text, bytes 4 to 19. `newBlock` is still all zero,
    // which means that there is no pass phrase.
    std::fill_n(&changed[kKeySalt], 16, 0);
  } else {
    SetFlags(changed, GetCipherFlags(header) | kProtected);
    // An empty new phrase for an unprotected file also gets here, and is rejected with
    // kNoPassPhrase.
    if (CipherResult result = CreateTavPassBlk(newPhrase, newBlock)) return result;
    if (CipherResult result = ProtectBy(newBlock, changed, key)) return result;
    if ((GetCipherFlags(header) & kEncrypted) && !WrapPageKey(key, pageKey, changed)) return kCipherFailed;
  }
  header = changed;
  block = newBlock;
  return kCipherDone;
}

void PFCipher::SetupCipher(const TAV_CIPHER& header, const PageKey& key) {
  std::copy_n(&header[kPageIV], pageIV_.size(), pageIV_.begin());
  cipher_.emplace(key, pageIV_);
}

// The page key can't be compared without the phrase, so the random initialization vector
// identifies the file. For a file without encryption, only a cipher that isn't set up matches.
bool PFCipher::MatchesHeader(const TAV_CIPHER& header) const {
  const bool isEncrypted =
      GetCipherVersion(header) == kCipherVersion && (GetCipherFlags(header) & kEncrypted);
  return isEncrypted == IsSetUp() &&
         (!isEncrypted || std::equal(pageIV_.begin(), pageIV_.end(), &header[kPageIV]));
}

void PFCipher::Encrypt(uint8_t* data, size_t count) const {
  if (cipher_ && !cipher_->EncryptRC5(data, data, count)) assert(false);
}
void PFCipher::Decrypt(uint8_t* data, size_t count) const {
  if (cipher_ && !cipher_->DecryptRC5(data, data, count)) assert(false);
}

std::string PFCipher::HashName(const std::string& name) const {
  if (!cipher_) return name;
  std::vector<uint8_t> bytes(name.begin(), name.end());
  // Pads with zeros to the next multiple of 8 above the length: 3 bytes become 8, and 8 become 16.
  // Even an empty name therefore has a block to encrypt.
  bytes.resize(name.size() / 8 * 8 + 8);
  Encrypt(bytes.data(), bytes.size());
  // Because the encrypted blocks are chained, the last one depends on the entire name.
  return std::to_string(LoadLittleEndian<uint64_t>(&bytes[bytes.size() - 8]));
}

namespace {
std::atomic<RightsServerLoader> loadRightsServer = nullptr;
}
void SetRightsServerLoader(RightsServerLoader loader) {
  loadRightsServer = loader;
}
std::unique_ptr<RightsServer> CreateRightsServer() {
  // The pointer is read only once, so the check and the call use the same loader even if another
  // thread replaces it in between.
  const RightsServerLoader load = loadRightsServer;
  return load ? load() : nullptr;
}

}  // namespace storage
