// Pass phrases, encryption and access rights of page files.
#include <algorithm>

#include "common/exception.h"
#include "engine/storage/infobase_file/page_file.h"
#include "language/enu/strings.h"

namespace storage {
namespace {

using common::CException;

// This version of the pass-phrase block contains the pass phrase itself, beginning at byte 2.
constexpr uint16_t kPlainBlock = 528;
// This bit of the second privilege word is always copied from the first word, see `RequestRights`.
constexpr uint32_t kSharedPrivilege = 0x1000000;

// Modes 2 and 3 give the same flags. Any other mode except 1 gives 0, which means no protection.
uint16_t FlagsFor(int32_t mode) {
  return mode == 1 ? kProtected : mode == 2 || mode == 3 ? kProtected | kEncrypted : 0;
}

}  // namespace

// Apart from the two results handled here, the result itself serves as the message number.
// `kNoPassPhrase` is reported like a wrong pass phrase.
void PageFile::ThrowCipherError(int32_t code, CipherResult result) {
  if (result == kCipherFailed) CException::Throw(code, msg::kCannotOpen, {GetPath()});
  CException::Throw(code, result == kNoPassPhrase ? kWrongPassPhrase : result, {GetPath()});
}

void PageFile::SetUpSecurity(InfoBlock& info, const PageFileOptions& options) {
  if (!options.security) return;
  const ENCRYPTIONINFO& wanted = *options.security;
  TAV_CIPHER header{};
  common::StoreLittleEndian(&header[0], kCipherVersion);
  // Stored before the early return below, so that an unprotected file also gets a header with the
  // current version and no flags.
  info.cipherHeader = header;

  uint16_t flags = FlagsFor(wanted.mode);
  const tagTAVSECURE_PASSBLK* parent = nullptr;
  // The parent's block replaces the pass phrase only if the parent is protected and its block is
  // filled. With `modeFromParent`, the parent's flags also replace `wanted.mode`: an encrypted
  // parent gives an encrypted file, and an unprotected parent gives 0, even if `wanted.mode` is 2.
  if (wanted.parentMode != 0 && GetCipherVersion(wanted.parentHeader) == kCipherVersion) {
    const uint16_t parentFlags = GetCipherFlags(wanted.parentHeader);
    const bool hasBlock = common::LoadLittleEndian<uint16_t>(&wanted.parentBlock[0]) != 0;
    if (wanted.parentMode <= 3 && (parentFlags & kProtected) && hasBlock) parent = &wanted.parentBlock;
    if (wanted.modeFromParent) flags = parentFlags & kProtected ? parentFlags & (kProtected | kEncrypted) : 0;
  }
  if (flags == 0 || (!parent && wanted.passPhrase.empty())) return;

  common::StoreLittleEndian(&header[2], flags);
  PFCipher::PageKey key{};
  if (CipherResult result =
          PFCipher::BuildSecureTavHeaderData(header, wanted.passPhrase, parent, passBlock_, key)) {
    ThrowCipherError(TAV_FAILED, result);
  }
  if (flags & kEncrypted) cipher_.SetupCipher(header, key);
  // The copy stored above has no flags yet. If building the header fails, the exception leaves
  // that copy in `info`.
  info.cipherHeader = header;
}

// Tries the pass phrase first, then the rights manager. A protected file with a rights manager
// therefore also opens with the pass phrase from `options.security`, without asking the rights
// manager.
void PageFile::UnlockEncryption(const InfoBlock& info, const PageFileOptions& options) {
  const TAV_CIPHER& header = info.cipherHeader;
  const uint16_t version = GetCipherVersion(header);
  const uint16_t flags = version == kCipherVersion ? GetCipherFlags(header) : 0;
  // The flags of a newer version are not interpreted, so the file must be refused here. Otherwise,
  // it would be treated as unprotected.
  if (version > kCipherVersion) ThrowCipherError(TAV_FAILED, kNewerSecurity);
  // `FlagsFor` sets `kEncrypted` only together with `kProtected`, so a header with `kEncrypted`
  // alone is invalid.
  if ((flags & kEncrypted) && !(flags & kProtected))
    CException::Throw(TAV_FAILED, msg::kNotAnInfobase, {GetPath()});

  // If the file has a rights manager, `options.passPhrase` is for the rights manager. Otherwise, it is for
  // the file.
  std::string phrase = options.security ? options.security->passPhrase : std::string();
  if (phrase.empty() && !info.IsRightsManaged()) phrase = options.passPhrase.value_or(std::string());

  TAVUSERSESSIONRIGHTS rights;
  if ((flags & kProtected) && !phrase.empty()) {
    tagTAVSECURE_PASSBLK block{};
    PFCipher::PageKey key{};
    CipherResult result = PFCipher::CreateTavPassBlk(phrase, block);
    if (result == kCipherDone) result = PFCipher::EvaluateSecureTavHeaderPassword(header, block, key);
    if (result != kCipherDone) ThrowCipherError(TAV_PASS_PHRASE, result);
    if (flags & kEncrypted) cipher_.SetupCipher(header, key);
    // Kept so that `CopyTavSecureTavHdrData` can pass it on to a shadow.
    passBlock_ = block;
  } else if (info.IsRightsManaged()) {
    RequestRights(info, options, rights);
  } else if (flags & kProtected) {
    ThrowCipherError(TAV_PASS_PHRASE, kWrongPassPhrase);
  }
  // If no rights manager was asked, the caller gets default rights.
  if (options.rights) *options.rights = rights;
}

void PageFile::RequestRights(const InfoBlock& info, const PageFileOptions& options,
                             TAVUSERSESSIONRIGHTS& rights) {
  rightsServer_ = CreateRightsServer();
  if (!rightsServer_) CException::Throw(TAV_FAILED, msg::kRightsManagerNotStarted);
  const StoredRegion block = ReadValidRegionCopy(kInfoRegion);
  RightsServer::AccessRequest request;
  common::StoreLittleEndian(&request.identity[0], identity_.replica);
  common::StoreLittleEndian(&request.identity[8], identity_.file);
  request.infoBlock = block;
  request.fileName = GetPath();
  if (options.security) request.fields = options.security->rightsServerFields;
  request.passPhrase = options.passPhrase.value_or(std::string());
  RightsServer::AccessGrant grant = rightsServer_->RequestAccess(request);
  // Stored before the checks below, which can throw, so that the ticket is already known to this
  // object by then.
  ticket_ = grant.ticket;

  CipherResult result = kCipherDone;
  // The text ends at the first zero byte or at the end of the block. It is copied to `phrase`
  // first, because `CreateTavPassBlk` then writes to the same block.
  if (common::LoadLittleEndian<uint16_t>(&grant.block[0]) == kPlainBlock) {
    const auto text = grant.block.begin() + 2;
    const std::string phrase(text, std::find(text, grant.block.end(), 0));
    result = PFCipher::CreateTavPassBlk(phrase, grant.block);
  }
  PFCipher::PageKey key{};
  if (result == kCipherDone) {
    result = PFCipher::EvaluateSecureTavHeaderPassword(info.cipherHeader, grant.block, key);
  }
  // The user didn't enter this pass phrase, so a mismatch is reported as invalid rights with code
  // `TAV_FAILED`, not as `TAV_PASS_PHRASE`.
  if (result != kCipherDone) CException::Throw(TAV_FAILED, msg::kInvalidRights);
  if (GetCipherVersion(info.cipherHeader) == kCipherVersion &&
      (GetCipherFlags(info.cipherHeader) & kEncrypted)) {
    cipher_.SetupCipher(info.cipherHeader, key);
  }
  passBlock_ = grant.block;
  rights.privileges = grant.privileges;
  // If the privileges are 0x1000005 and the second ones are 0, the second ones become 0x1000000.
  // If the first word lacks the bit, it is cleared in the second.
  rights.secondPrivileges =
      (grant.secondPrivileges & ~kSharedPrivilege) | (grant.privileges & kSharedPrivilege);
  rights.userName = grant.userName;
  rights.granted = false;
}

// Fills in only the parent's header and block. The caller must also set `parentMode`, because
// `SetUpSecurity` ignores both while it is 0.
void PageFile::CopyTavSecureTavHdrData(ENCRYPTIONINFO& settings) {
  settings.parentHeader = GetInfo().cipherHeader;
  settings.parentBlock = passBlock_;
}

// Changes only the header. The pages are not rewritten and `cipher_` stays the same, so an
// encrypted file remains readable through this object.
void PageFile::ChangeTavPassPhrase(const std::string& oldPhrase, const std::string& newPhrase) {
  const auto lock = LockRegion(kInfoRegion);
  InfoBlock info = GetInfo();
  if (info.IsRightsManaged()) ThrowCipherError(TAV_FAILED, kRightsManaged);
  tagTAVSECURE_PASSBLK block{};
  if (CipherResult result = PFCipher::ChangeTavPasswordHdr(info.cipherHeader, oldPhrase, newPhrase, block)) {
    ThrowCipherError(TAV_FAILED, result);
  }
  SetInfo(info);
  // Set last, so that it still belongs to the old header if `SetInfo` throws.
  passBlock_ = block;
}

}  // namespace storage
