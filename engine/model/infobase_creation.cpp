// Creates infobases: empty ones, new ones with the definitions of an existing infobase, and shadows.
#include <algorithm>
#include <cstring>
#include <filesystem>

#include "common/ascii_case.h"
#include "common/exception.h"
#include "common/message.h"
#include "engine/model/field_backup_for_new_edition.h"
#include "engine/model/fields_and_bookmarks.h"
#include "engine/model/global_engine_state.h"
#include "engine/model/index_tokenizer_version.h"
#include "engine/model/infobase.h"
#include "engine/model/infobase_language.h"
#include "engine/model/not_found_and_duplicate_name_errors.h"
#include "engine/model/ranking_options.h"
#include "engine/model/records_visible_to_user.h"
#include "engine/model/revision_author_and_date.h"
#include "engine/model/session.h"
#include "engine/model/stored_compression_table.h"
#include "engine/storage/database_items/changed_record_sets.h"
#include "engine/storage/database_items/infobase_property_storage.h"
#include "engine/storage/database_items/item_iterator.h"
#include "engine/storage/database_items/item_lookup_and_storage.h"
#include "language/enu/strings.h"
#include "platform/clock.h"
#include "platform/path.h"

namespace engine {

using common::CException;
using storage::CPageFileView;
using storage::ENCRYPTIONINFO;
using storage::VSTREAM_PARTITION;

namespace {

constexpr char kWordCountValue[] = "pwc";

[[noreturn]] void ThrowInvalidArguments() {
  CException::Throw(TAV_FAILED, msg::kInvalidParameter);
}

std::string ReadLanguage(CInfobase& infobase) {
  const auto value = storage::RegistryBinaryRetrieve(infobase.GetFileTransaction(), kLanguageValue,
                                                     storage::FromMaster::kNo);
  if (!value) CException::Throw(TAV_FAILED, msg::kMissingLanguageModule, {infobase.GetPath()});
  const std::string text(value->begin(), value->end());
  return text.substr(0, text.find('\0'));
}

uint32_t NormalizeCompression(uint32_t kind) {
  return kind == 0 || kind == 2 ? kind : 1;
}

tagTAVCREATEOPTIONSA GetDefaultOptions() {
  tagTAVCREATEOPTIONSA options{};
  options.flags = TAVCREATE_PHRASES | TAVCREATE_HEADINGS;
  return options;
}

// Rejects unknown kinds of protection. Otherwise, everybody could open the infobase, even if it has a pass
// phrase.
void CheckProtection(const ENCRYPTIONINFO& security) {
  if (security.mode < 0 || security.mode > 3) CException::Throw(TAV_FAILED, msg::kInvalidData);
  if (security.mode != 0 && security.passPhrase.empty())
    CException::Throw(TAV_FAILED, msg::kPassPhraseNeeded);
}

// Throws if the volume doesn't have enough free space for an infobase without records.
void CheckFreeSpace(const std::string& path) {
  constexpr uint64_t kEmptyInfobase = 256 * 1024;
  std::string full;
  if (!platform::GetFullPath(path, &full)) return;  // creating the file will report the error
  std::error_code unknown;
  const auto space = std::filesystem::space(platform::GetDir(full), unknown);
  const bool isKnown = !unknown && space.capacity != 0;  // some network folders don't report sizes
  if (isKnown && space.available < kEmptyInfobase)
    CException::Throw(TAV_FAILED, msg::kCannotResize, {0, kEmptyInfobase, path});
}

// Throws if the options are invalid. All such checks must be done before the new file replaces an existing
// one with the same name.
void CheckKind(uint32_t flags, CInfobase* masterOrTemplate) {
  const bool isShadow = flags & TAVCREATE_SHADOW;
  const bool isCopy = flags & TAVCREATE_DEFINITIONS;
  if (masterOrTemplate && masterOrTemplate->IsNew()) CException::Throw(TAV_FAILED, msg::kMustBeSavedFirst);
  if (isShadow == isCopy ? masterOrTemplate || isShadow : !masterOrTemplate) ThrowInvalidArguments();
  if (isCopy) masterOrTemplate->CheckRights();
  if (masterOrTemplate && masterOrTemplate->IsShadow())
    CException::Throw(TAV_FAILED, msg::kNotWithShadow, {common::GetMessageText(msg::kCreateShadowWords)});
}

// Returns a format in which every attribute is set: 10 points, default colors, single spacing.
FormatRecord GetDefaultLevelStyle() {
  tagTAVCHARA character{};
  character.mask = UINT32_MAX;
  std::strcpy(character.fontName, "Times New Roman");
  character.fontFamily = character.charSet = 1;
  character.fontSize = 200;
  character.textColor = 0x1000000;
  character.backColor = 0x1FFFFFF;
  tagTAVPARA para{};
  para.mask = UINT32_MAX;
  para.lineSpacing = 1;
  return EncodeFormat({}, para, character);
}

}  // namespace

void CInfobase::Create(const std::string& path, CInfobase* masterOrTemplate,
                       const tagTAVCREATEOPTIONSA* requestedOptions) {
  tagTAVCREATEOPTIONSA options = requestedOptions ? *requestedOptions : GetDefaultOptions();
  CheckKind(options.flags, masterOrTemplate);
  const bool isShadow = options.flags & TAVCREATE_SHADOW;
  if (masterOrTemplate && !isShadow) {
    continuesTemplate_ = options.flags & TAVCREATE_CONTINUE;
    options.flags = TAVCREATE_DEFINITIONS | masterOrTemplate->GetCreateFlags();
  }
  const std::string language = masterOrTemplate ? ReadLanguage(*masterOrTemplate) : options.language;
  ENCRYPTIONINFO security = MakeSecurity(isShadow ? "" : options.passPhrase);
  // A shadow contains whole paragraphs of its master. Therefore, if the master is encrypted, the shadow gets
  // the same pass phrase and encryption. An exception is the shadow of a rights-managed master: its readers
  // have no pass phrase with which they could open it.
  const bool isManaged = masterOrTemplate && masterOrTemplate->GetView().IsRightsManaged();
  if (isShadow ? masterOrTemplate->GetView().IsEncrypted() && !isManaged : isManaged) {
    masterOrTemplate->GetView().CopyTavSecureTavHdrData(security);
    security.parentMode = isShadow ? 1 : 3;
    security.modeFromParent = true;
  } else if (!isShadow) {
    security.mode = static_cast<int32_t>(options.encryption);
    CheckProtection(security);
  }

  // An existing file with this name is replaced only if the new one can be created. So check first whether
  // the language module can be loaded and whether there is enough space.
  const InfobaseLanguage languageToCheck(language, "");
  CheckFreeSpace(path);
  CreateFile(path, isShadow ? storage::kShadowFile : storage::kInfobaseFile, language, masterOrTemplate,
             security);
  if (isShadow) {
    CPageFileView& master =
        CPageFileView::Connect(masterOrTemplate->GetPath(), storage::kInfobaseFile, storage::kOpenForReading,
                               {&security, {}, nullptr, nullptr});
    masters_.push_back(Attach(master, storage::kOpenForReading));
    base_ = masters_.back().get();
    base_->StartSubtransaction();
    file_->SetMaster(base_);
  }
  SetWordRule(isShadow ? ReadWordRule(*base_) : kNewestWordRule);
  working_->SetTitle(path_);
  log_ = std::make_unique<LogBinding>(GetLogDrivers(), path_, GetID());

  compression_ = static_cast<uint16_t>(NormalizeCompression(options.compression));
  hasHeadings_ = options.flags & TAVCREATE_HEADINGS;
  storage::RegistryLongSave(*working_, kMaxTumblerValue, maxTumbler_);
  storage::RegistryLongSave(*working_, kCompressionValue, compression_);
  constexpr uint8_t kYes[] = {'1'};
  if (hasHeadings_) storage::RegistryBinarySave(*working_, kHeadingValue, kYes);
  WriteRankOptions(*this);
  StoreRevisionDate();

  if (isShadow) {
    CopyDefinitionsFromMaster();
    if (masterOrTemplate->GetView().IsRightsManaged() && !masterOrTemplate->rights_.granted)
      rights_ = masterOrTemplate->rights_;
  } else {
    if (masterOrTemplate) CopyDefinitions(*masterOrTemplate);
    CreateDefinitions(options.flags);
  }
  FindSystemFields();
  if (compression_ == 2 && !isShadow) StoreTextSeed(*this);
  if (!rights_.userName.empty()) SetSecuritySet(*this, rights_.userName);
}

// Creates the file. It is marked as incomplete until the first save. If it is never saved, it is deleted
// together with this object.
void CInfobase::CreateFile(const std::string& path, storage::PAGEFILE_TYPE type, const std::string& language,
                           CInfobase* masterOrTemplate, const ENCRYPTIONINFO& security) {
  path_ = path;
  userName_ = GetUserName();
  scratch_ = CreateScratchTransaction();
  CPageFileView& view = CPageFileView::Create(path, type, "", language,
                                              masterOrTemplate ? &masterOrTemplate->GetView() : nullptr,
                                              {&security, {}, &rights_, &locale_});
  ownFile_ = Attach(view, storage::kOpenForCreating);
  file_ = base_ = ownFile_.get();
  StartTransactionLevels();
}

void CInfobase::CreateCopy(CInfobase& source, const std::string& path, const ENCRYPTIONINFO* newSecurity) {
  const std::string language = ReadLanguage(source);
  ENCRYPTIONINFO security = MakeSecurity("");
  if (newSecurity && !source.GetView().IsRightsManaged()) {
    security.mode = newSecurity->mode;
    security.passPhrase = newSecurity->passPhrase;
    CheckProtection(security);
  } else {
    source.GetView().CopyTavSecureTavHdrData(security);
    security.parentMode = 2;
    security.modeFromParent = true;
  }
  CreateFile(path, storage::kInfobaseFile, language, &source, security);
  // Add an empty set of changed records. Infobases without this entry can only be read.
  file_->SetStream(static_cast<storage::YELLOW_STREAM>(storage::LocalSet::kChanged), {});
  SetWordRule(source.GetLanguageInfo().GetWordRule());
  ContinueIdsFrom(source);
  CopyRightsData(source);
}

// New IDs and version numbers start after the highest ones in `source`. New item IDs are also at least as
// high as the number of seconds since 2000. Otherwise, two infobases that are created from the same source
// would use the same IDs for different items.
void CInfobase::ContinueIdsFrom(CInfobase& source) {
  for (uint32_t space : {storage::kRecordIds, storage::kItemIds, storage::kShadowIds}) {
    uint32_t next = source.GetView().PeekNextUniqueID(space).serial;
    if (space == storage::kItemIds) next = std::max(next, platform::SecondsSince2000());
    STAVID last = GetView().PeekNextUniqueID(space);
    last.serial = next - 1;
    if (next > 1) GetView().SetNextUniqueID(space, last);
  }
  file_->SetVersion(source.GetVersion() + 1);
}

void CInfobase::CopyRightsData(CInfobase& source) {
  if (!source.GetView().IsRightsManaged()) return;
  const auto lock = GetView().LockRegion(storage::kInfoRegion);
  storage::InfoBlock info = GetView().GetInfo();
  const storage::InfoBlock sourceInfo = source.GetView().GetInfo();
  info.rightsData = sourceInfo.rightsData;
  info.rightsManager = sourceInfo.rightsManager;
  info.rightsTail = sourceInfo.rightsTail;
  GetView().SetInfo(info);
}

// Copies all named values from the file of `source`, except for the setting that specifies how texts are
// compressed.
void CInfobase::CopyRegistry(CInfobase& source) {
  storage::CTransaction& from = source.GetFileTransaction();
  for (const storage::CBRegistryEntry& entry :
       storage::AllItems<storage::CBRegistryEntry>(from, 0, storage::Listing::kThisLayer)) {
    if (common::EqualIgnoringAsciiCase(entry.name, kCompressionValue)) continue;
    if (auto* number = std::get_if<uint32_t>(&entry.value))
      storage::RegistryLongSave(*file_, entry.name, *number);
    else if (auto value = storage::RegistryBinaryRetrieve(from, entry.name, storage::FromMaster::kNo))
      storage::RegistryBinarySave(*file_, entry.name, *value);
  }
  ReadSettings();
}

// Copies the definitions that a new shadow can't just read from its master, but must contain itself. These
// are the built-in level for ordinary text and the built-in fields.
void CInfobase::CopyDefinitionsFromMaster() {
  auto level = storage::RetrieveLevel(*base_, STAVID{});
  if (!level) ThrowNotFound(msg::kLevelWord, STAVID{});
  storage::Store(*file_, *level);
  for (const char* name : {kTextFieldName, kTagFieldName}) {
    const storage::CBField field = FindSystemField(name);
    if (auto whole = storage::Retrieve(*base_, storage::CBField::KeyForId(field.id));
        whole && !IsNone(field.id))
      storage::Store(*file_, *whole);
  }
  FindSystemFields();
  CreateContainer(storage::NextId(textField_), VSTREAM_PARTITION::kTumblerSet);
  StoreMasterMarks(*this);
}

void CInfobase::CopyDefinitions(CInfobase& source) {
  template_ = std::make_unique<CInfobase>(session_, nullptr, nullptr);
  template_->Open(source.GetPath(), tagTAVOPENOPTIONSA{}, nullptr, nullptr);
  CopyRightsData(source);
  CopyRegistry(source);
  storage::RegistryItemRemove(*file_, kWordCountValue);  // this infobase doesn't contain any words yet
  ContinueIdsFrom(source);
}

void CInfobase::CreateDefinitions(uint32_t flags) {
  const WordRule rule = GetLanguageInfo().GetWordRule();
  storage::RegistryLongSave(*file_, kWordRuleValue, static_cast<uint32_t>(rule));
  storage::RegistryLongSave(*file_, kParserValue, GetParserVersion(rule));
  GetView().GetNextUniqueID(storage::kItemIds, 2);
  CreateContainer(STAVID{}, VSTREAM_PARTITION::kStyle, GetDefaultLevelStyle());
  storage::Store(*file_, storage::CBLevel{.position = storage::CTumbler::AfterAllRecords(),
                                          .id = {},
                                          .name = common::GetMessageText(msg::kNormalLevel)});

  constexpr uint16_t kAlways = kIndexWords | kIndexInOuterField;
  const uint16_t text = kAlways | (flags & TAVCREATE_PHRASES ? kIndexPositions : 0) |
                        (flags & TAVCREATE_STOP_WORDS ? kIndexNoStopWords : 0);
  DefineField(*this, {.name = kTextFieldName, .fieldClass = kSystemFieldClass, .indexOptions = text});
  DefineField(
      *this,
      {.name = kTagFieldName, .fieldClass = kSystemFieldClass, .indexOptions = kAlways | kIndexPositions});
}

uint32_t CInfobase::GetCreateFlags() {
  const uint16_t text = GetTextIndexOptions();
  return (text & kIndexPositions ? TAVCREATE_PHRASES : 0) |
         (text & kIndexNoStopWords ? TAVCREATE_STOP_WORDS : 0) | (hasHeadings_ ? TAVCREATE_HEADINGS : 0);
}

}  // namespace engine
