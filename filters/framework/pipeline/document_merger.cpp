#include "filters/framework/pipeline/document_merger.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "filters/framework/pipeline/picture_link_renaming.h"
#include "filters/kit/character_and_paragraph_formats.h"
#include "manager/tav.h"
#include "platform/code_page.h"

namespace framework {

using platform::EqualNoCase;
using platform::ToLower;

namespace {

bool DefinesFormat(const flt::Code& code) {
  if (code.code != TF_DEFINE_LEVEL_STYLE) return false;
  const tagFLTCHARPARADEF definition = code.StyleDefinition();
  return (definition.charFormat && definition.charFormat->mask != 0) ||
         (definition.paraFormat && definition.paraFormat->mask != 0);
}

// The manager's functions for one type of named position.
struct PositionKind {
  decltype(&Tav_CreateDestinationIteratorA) createIterator;
  decltype(&Tav_GetDestinationIDA) getId;
  decltype(&Tav_FindDestination) find;
};
constexpr PositionKind kDestinations{Tav_CreateDestinationIteratorA, Tav_GetDestinationIDA,
                                     Tav_FindDestination};
constexpr PositionKind kBookmarks{Tav_CreateBookmarkIteratorA, Tav_GetBookmarkIDA, Tav_FindBookmark};

// Returns the names of all link destinations or bookmarks in the text of an infobase, in lowercase. Leaves
// out names whose text was deleted, and names to which only links refer.
std::set<std::string> ListNamesInText(tagTAV* infobase, const PositionKind& kind) {
  constexpr const char* kAllRecords = "[Include:[universe] [fulltext]]";
  std::set<std::string> found;
  tagTAVPAGE* page = nullptr;
  tagTAVBINDER* binder = nullptr;
  if (Tav_CreateBinderA(infobase, nullptr, 1, &kAllRecords, &page, &binder) != TAV_OK) return found;
  const std::unique_ptr<tagTAVBINDER, decltype(&Tav_DestroyBinder)> binderOwner(binder, Tav_DestroyBinder);
  tagTAVITERATOR* names = nullptr;
  if (kind.createIterator(infobase, "*", &names) != TAV_OK) return found;
  const std::unique_ptr<tagTAVITERATOR, decltype(&Tav_DestroyIterator)> owner(names, Tav_DestroyIterator);
  char name[TAV_PATH_SIZE];
  for (int32_t result = Tav_FirstA(names, 0, name); result == TAV_OK; result = Tav_NextA(names, 0, name)) {
    tagTAVID id;
    uint32_t index = 0;
    int32_t isMissing = 0;
    if (kind.getId(infobase, name, &id) == TAV_OK && kind.find(page, &id, &index, &isMissing) == TAV_OK)
      found.insert(ToLower(name));
  }
  return found;
}

std::optional<tagTAVCHARA> ReadHighlighter(tagTAV* infobase, const std::string& name) {
  tagTAVID id;
  auto format = flt::NewRecord<tagTAVCHARA>();
  if (Tav_GetHighlighterIDA(infobase, name.c_str(), &id) != TAV_OK ||
      Tav_ReadHighlighterA(infobase, &id, &format) != TAV_OK)
    return {};
  return format;
}

std::string AppendNumber(std::string_view name, size_t number) {
  constexpr size_t kSuffixLength = 16;
  return std::string(name.substr(0, TAV_NAME_SIZE - kSuffixLength)) + " (" + std::to_string(number) + ")";
}

}  // namespace

tagTAV* DocumentMerger::GetTargetInfobase() const {
  tagTAV* infobase = nullptr;
  return next_(TF_GET_BUILD_TO_TAV, &infobase) == 0 ? infobase : nullptr;
}

void DocumentMerger::UseInfobaseLevels(size_t skippedCount) {
  constexpr tagTAVID kNormal{};
  tagTAV* const infobase = GetTargetInfobase();
  if (!infobase) return;
  tagTAVID level;
  char name[TAV_NAME_SIZE];
  for (uint32_t depth = 1; Tav_GetLevelByDepth(infobase, depth, &level) == TAV_OK && level != kNormal;
       ++depth)
    if (Tav_GetLevelNameA(infobase, &level, name) == TAV_OK) levels_.push_back({name});
  skippedLevelCount_ = std::min(skippedCount, levels_.size());
}

void DocumentMerger::BeginSource(bool isDocument, size_t number) {
  destinations_.merge(source_.destinations);
  source_ = {.isLaterDocument = isDocument && !std::exchange(isFirst_, false),
             .mergesLevels = isDocument && !levels_.empty(),
             .documentNumber = isDocument ? ++documentCount_ : 0};
  ++sourceCount_;
  previousLevelCount_ = levels_.size();
  hasRecords_ = hasHeadings_ = isInHeader_ = false;
  if (links_) links_->BeginSource(number);
}

int32_t DocumentMerger::Write(void* context, TFCODE code, const void* data, uintptr_t number) {
  DocumentMerger& merger = *static_cast<DocumentMerger*>(context);
  merger.WriteStartDestination(code);
  const int32_t result = merger.WriteCode({code, data, number});
  if (result == 0 && flt::GetCodeInfo(code).classes & TFCLASS_RESOURCE) merger.isInHeader_ = true;
  if (code == TF_END_HEADER || code == TF_END_FOOTER || code == TF_END_RESOURCE) merger.isInHeader_ = false;
  return result;
}

int32_t DocumentMerger::WriteCode(const flt::Code& code) {
  switch (code.code) {
    case TF_ADD_LEVEL:
    case TF_DEFINE_LEVEL_STYLE:
      return DefineLevel(code);
    case TF_RECORD_NEW:
    case TF_APPLY_LEVEL:
      return ApplyLevel(code);
    case TF_RENAME_LEVEL:
      return RenameLevel(code);
    case TF_REMOVE_LEVEL:
      return Remove(code);
    case TF_INCLUDE_DEF:
    case TF_INCLUDE_TMF:
    case TF_INCLUDE_FILE:
      return IncludeFile(code);
    case TF_JUMPDEST:
      return AddDestination(code);
    case TF_JUMP_LINK:
      return WriteJump(code);
    case TF_BOOKMARK:
      return AddBookmark(code);
    case TF_DEFINE_PEN:
      return DefineHighlighter(code);
    case TF_PEN:
    case TF_END_PEN:
      return ApplyHighlighter(code);
    case TF_WWW_URL_LINK:
      return WriteAddressLink(code);
    case TF_PROGRAM_LINK:
      return WriteProgramLink(code);
    case TF_DEFINE_BRIXA_OBJECT:
      return DefineObject(code);
    case TF_HEADER:
    case TF_FOOTER:
    case TF_TITLE:
    case TF_ABSTRACT:
    case TF_AUTHOR:
    case TF_SUBJECT:
    case TF_REMARK:
      if (source_.isLaterDocument) return TFERR_REFUSED;
      [[fallthrough]];
    case TF_DEFAULT_QUERY:
    case TF_TITLE_PAGE:
      return KeepsInformation(static_cast<uint32_t>(code.number)) ? TFERR_KEPT : next_(code);
    case TF_WALLPAPER:
      return KeepsInformation(flt::WallpaperSettings::Unpack(code.number).mode) ? TFERR_KEPT : next_(code);
    case TF_WAYPOST_DATA:
      if (flt::CodeArgument(code.data).value == FLTWAYPOST_INFOBASE)
        source_.infobase = code.NumberAs<tagTAV>();
      return next_(code);
    default:
      return next_(code);
  }
}

int32_t DocumentMerger::DefineLevel(const flt::Code& code) {
  const std::string_view name = code.Name();
  if (IsNormalLevel(name)) return next_(code);
  if (code.code == TF_ADD_LEVEL) source_.mergesLevels = false;
  if (source_.mergesLevels) MapLevel(name);
  MappedLevel* const mappedLevel = FindMappedLevel(name);
  source_.lastLevel = mappedLevel ? mappedLevel->name : name;
  if (mappedLevel && !mappedLevel->isNew) {
    if (!DefinesFormat(code)) return 0;
    mappedLevel->hasStyle = true;
    return next_(TF_DEFINE_PARA_STYLE, code.data, code.number);
  }
  auto level = Find(source_.lastLevel);
  if (level == levels_.end()) level = levels_.insert(level, {source_.lastLevel});
  if (DefinesFormat(code)) {
    const bool hasEarlierFormat = level->formatSource != 0 && level->formatSource != sourceCount_;
    if (hasEarlierFormat && source_.documentNumber != 0) return TFERR_KEPT;
    level->formatSource = sourceCount_;
  }
  return mappedLevel ? DefineNewLevel(code, mappedLevel->name.c_str()) : next_(code);
}

// Defines a level with a new name. If the infobase already has a level with the old name, readers leave out
// the format, because they expect that this level is used. In this case, the new level gets the same format.
int32_t DocumentMerger::DefineNewLevel(const flt::Code& code, const char* newName) {
  tagTAV* const infobase = DefinesFormat(code) ? nullptr : GetTargetInfobase();
  tagTAVID id;
  auto next = flt::NewRecord<tagTAVSTYLE>();
  auto paraFormat = flt::NewRecord<tagTAVPARA>();
  auto charFormat = flt::NewRecord<tagTAVCHARA>();
  if (!infobase || Tav_GetLevelIDA(infobase, std::string(code.Name()).c_str(), &id) != TAV_OK ||
      Tav_ReadLevelA(infobase, &id, &next, &paraFormat, &charFormat) != TAV_OK)
    return next_(code.code, newName, code.number);
  const tagFLTCHARPARADEF definition{.charFormat = &charFormat, .paraFormat = &paraFormat};
  return next_(code.code, newName, &definition);
}

// Determines which existing level is used for a level of the document, if the infobase has no level with the
// same name.
//
// If there are skipped levels, the infobase usually has levels with the same names, such as "Heading 1". They
// are used only if they are below the skipped levels and below the document's previous level. If the infobase
// has no level that is low enough, a new one is created, with another name.
void DocumentMerger::MapLevel(std::string_view name) {
  const std::string key = ToLower(name);
  if (source_.mappedLevels.contains(key) || source_.keptLevels.contains(key)) return;
  const auto level = Find(name);
  const size_t next =
      source_.lastLevel.empty() ? skippedLevelCount_ : Find(source_.lastLevel) - levels_.begin() + 1;
  const bool isTooHigh = skippedLevelCount_ > 0 && level < levels_.begin() + static_cast<ptrdiff_t>(next);
  if ((level == levels_.end() || isTooHigh) && next < previousLevelCount_)
    source_.mappedLevels.emplace(key, MappedLevel{levels_[next].name});
  else if (isTooHigh)
    source_.mappedLevels.emplace(key, MappedLevel{.name = FindFreeLevelName(name), .isNew = true});
  else if (skippedLevelCount_ > 0)
    source_.keptLevels.insert(key);
}

// Returns a new name for a level whose name is already in use, such as "Heading 3" for "Heading 1".
std::string DocumentMerger::FindFreeLevelName(std::string_view name) {
  constexpr size_t kMaxDigits = 4;
  const size_t digits = name.size() - (name.find_last_not_of("0123456789") + 1);
  const bool hasNumber = digits > 0 && digits <= kMaxDigits;
  size_t number = hasNumber ? std::stoul(std::string(name.substr(name.size() - digits))) + 1 : 2;
  const auto makeName = [&] {
    return hasNumber ? std::string(name.substr(0, name.size() - digits)) + std::to_string(number)
                     : AppendNumber(name, number);
  };
  while (Find(makeName()) != levels_.end()) ++number;
  return makeName();
}

int32_t DocumentMerger::ApplyLevel(const flt::Code& code) {
  hasRecords_ = true;
  hasHeadings_ = hasHeadings_ || !IsNormalLevel(code.Name());
  const MappedLevel* const mappedLevel = FindMappedLevel(code.Name());
  if (!mappedLevel) return next_(code);
  const int32_t result = next_(code.code, mappedLevel->name.c_str(), code.number);
  if (result == 0 && mappedLevel->hasStyle) next_(TF_PARA_STYLE, code.data);
  return result;
}

// Renames a level. Some readers define a level before they know its real name, and rename it later.
//
// If the output uses an existing level instead of this one, it contains only a paragraph style with the old
// name. This style is removed, because the reader itself defines a style with the real name. Otherwise, the
// level is renamed. If a chain filter or a definition file has already created a level with the real name,
// that level is used instead.
int32_t DocumentMerger::RenameLevel(const flt::Code& code) {
  if (const MappedLevel* const mappedLevel = FindMappedLevel(code.Name())) {
    if (mappedLevel->isNew) {
      auto renamed = source_.mappedLevels.extract(ToLower(code.Name()));
      renamed.key() = ToLower(code.SecondName());
      source_.mappedLevels.insert(std::move(renamed));
      return 0;
    }
    source_.mappedLevels.emplace(ToLower(code.SecondName()), MappedLevel{mappedLevel->name, true});
    return Remove({TF_REMOVE_LEVEL, code.data});
  }
  const auto level = Find(code.Name()), levelWithNewName = Find(code.SecondName());
  if (level == levels_.end()) return next_(code);
  source_.keptLevels.erase(ToLower(code.Name()));
  if (source_.mergesLevels &&
      levelWithNewName < levels_.begin() + static_cast<ptrdiff_t>(skippedLevelCount_)) {
    const std::string oldName = std::exchange(level->name, FindFreeLevelName(code.SecondName()));
    source_.mappedLevels.emplace(ToLower(code.SecondName()), MappedLevel{.name = level->name, .isNew = true});
    return next_(code.code, oldName.c_str(), level->name.c_str());
  }
  if (skippedLevelCount_ > 0) source_.keptLevels.insert(ToLower(code.SecondName()));
  // If a level with the new name already exists, remove the old one. Levels from earlier sources are not
  // removed, because they may already have headings.
  if (!IsFromEarlierSource(level) && levelWithNewName != levels_.end() && levelWithNewName != level)
    return Remove({TF_REMOVE_LEVEL, code.data});
  level->name = code.SecondName();
  return next_(code);
}

int32_t DocumentMerger::Remove(const flt::Code& code) {
  if (const auto mapped = source_.mappedLevels.extract(ToLower(code.Name()))) {
    if (!mapped.mapped().isNew) return mapped.mapped().hasStyle ? next_(TF_REMOVE_PARA_STYLE, code.data) : 0;
    const std::string name = mapped.mapped().name;
    if (const auto level = Find(name); level != levels_.end()) levels_.erase(level);
    return next_(TF_REMOVE_LEVEL, name.c_str());
  }
  source_.keptLevels.erase(ToLower(code.Name()));
  const auto level = Find(code.Name());
  if (level == levels_.end()) return next_(code);
  // Readers remove the levels that a document defines but doesn't use. Keep levels from earlier sources,
  // which may need them.
  if (source_.documentNumber != 0 && IsFromEarlierSource(level)) return TFERR_KEPT;
  levels_.erase(level);
  return next_(code);
}

int32_t DocumentMerger::IncludeFile(const flt::Code& code) {
  Source outer = std::exchange(source_, {});
  const int32_t result = next_(code);
  source_ = std::move(outer);
  return result;
}

// Writes the destination for the start of a document before its first text. If it were written earlier,
// writers could no longer leave out empty records at the start.
void DocumentMerger::WriteStartDestination(TFCODE nextCode) {
  if (!links_ || !hasRecords_ || isInHeader_) return;
  const bool beginsText = nextCode == TF_TEXT || nextCode == TF_BEGIN_TABLE || nextCode == TF_NOTE ||
                          (nextCode >= TF_BRIXA_OBJECT && nextCode <= TF_CLASS_OBJECT) ||
                          flt::FindDefaultLinkStyle(nextCode);
  if (const std::string start = beginsText ? links_->TakeStartDestination() : ""; !start.empty())
    next_(TF_JUMPDEST, start.c_str());
}

int32_t DocumentMerger::AddDestination(const flt::Code& code) {
  if (!code.data) return next_(code);
  std::string name(code.Name());
  if (source_.KeepsDestinationsApart()) {
    name = MakeUniqueDestinationName(code.Name());
    for (const std::string_view used : {code.Name(), std::string_view(name)})
      source_.destinations.insert(ToLower(used));
  }
  const int32_t result = next_(code.code, name.c_str(), name == code.Name() ? code.number : 0);
  if (const std::string second = links_ ? links_->AddDestination(code.Name(), name) : ""; !second.empty())
    next_(TF_JUMPDEST, second.c_str());
  return result;
}

int32_t DocumentMerger::WriteRedirectedJump(const std::string& destination, const char* style) {
  const FLTJUMPLINK jump{.style = style, .destination = destination.c_str()};
  return next_(TF_JUMP_LINK, &jump);
}

int32_t DocumentMerger::WriteAddressLink(const flt::Code& code) {
  const auto link = links_ && code.data ? links_->Redirect(code.Name()) : std::nullopt;
  if (!link) return next_(code);
  return link->isJump ? WriteRedirectedJump(link->target, code.NumberAs<const char>())
                      : next_(code.code, link->target.c_str(), code.number);
}

// WordPerfect documents contain links to other documents in this form. Links to other files can have
// arguments for a program, so they stay as they are.
int32_t DocumentMerger::WriteProgramLink(const flt::Code& code) {
  const auto* const link = static_cast<const FLTPROGRAMLINK*>(code.data);
  const auto destination =
      links_ && link && link->command ? links_->FindDestination(link->command) : std::nullopt;
  return destination ? WriteRedirectedJump(*destination, link->style) : next_(code);
}

int32_t DocumentMerger::WriteJump(const flt::Code& code) {
  const auto* const link = static_cast<const FLTJUMPLINK*>(code.data);
  if (!source_.KeepsDestinationsApart() || !link || !link->destination || link->infobaseId || link->locator)
    return next_(code);
  const std::string destination = MakeUniqueDestinationName(link->destination);
  FLTJUMPLINK changedLink = *link;
  changedLink.destination = destination.c_str();
  return next_(code.code, &changedLink, destination == link->destination ? code.number : 0);
}

// Writes a bookmark. If earlier text has a bookmark with this name, appends a number. In a build from flat
// files, all files use the same names, because they may be parts of a single document.
int32_t DocumentMerger::AddBookmark(const flt::Code& code) {
  if (!code.data) return next_(code);
  const std::string name(code.Name());
  const auto [entry, isNew] = source_.bookmarks.try_emplace(ToLower(name), name);
  std::string& newName = entry->second;
  if (isNew && (hasText_ || source_.infobase))
    for (size_t number = 2; IsBookmarkInEarlierText(ToLower(newName)); ++number)
      newName = AppendNumber(name, number);
  bookmarks_.insert(ToLower(newName));
  return next_(code.code, newName.c_str(), newName == name ? code.number : 0);
}

bool DocumentMerger::IsBookmarkInEarlierText(const std::string& name) {
  if (bookmarks_.contains(name)) return true;
  if (hasText_ && !hasExistingBookmarks_) {
    tagTAV* const infobase = GetTargetInfobase();
    tagTAVID id;
    if (!infobase || Tav_GetBookmarkIDA(infobase, name.c_str(), &id) != TAV_OK) return false;
    bookmarks_.merge(ListNamesInText(infobase, kBookmarks));
    hasExistingBookmarks_ = true;
  }
  return bookmarks_.contains(name);
}

// Remembers a highlighter that looks different from the existing one with this name. It is added under
// another name when it is used for the first time, because an infobase defines many highlighters that its
// text doesn't use. If a flat file or style sheet has defined the existing highlighter, it determines the
// format, because its author has chosen the order of the sources.
int32_t DocumentMerger::DefineHighlighter(const flt::Code& code) {
  const auto* const definition = code.NumberAs<tagFLTCHARDEF>();
  tagTAV* const target = source_.infobase ? GetTargetInfobase() : nullptr;
  if (!target || !code.data || !definition || !definition->charFormat) return next_(code);
  const std::string name(code.Name()), key = ToLower(name);
  const auto existing = ReadHighlighter(target, name);
  if (!existing)
    highlighters_.insert(key);
  else if ((hasText_ || highlighters_.contains(key)) &&
           !flt::FltIsEqualCharAttr(&*existing, definition->charFormat))
    source_.otherHighlighters[key] = {.format = *definition->charFormat};
  return next_(code);
}

int32_t DocumentMerger::ApplyHighlighter(const flt::Code& code) {
  const auto found = source_.otherHighlighters.find(ToLower(code.Name()));
  if (found == source_.otherHighlighters.end()) return next_(code);
  auto& [format, newName] = found->second;
  tagTAV* const target = GetTargetInfobase();
  for (size_t number = 2; newName.empty(); ++number) {
    const std::string name = AppendNumber(code.Name(), number);
    const auto existing = ReadHighlighter(target, name);
    if (existing && !flt::FltIsEqualCharAttr(&*existing, &format)) continue;
    const tagFLTCHARDEF definition{.charFormat = &format};
    const bool isDefined = existing || next_(TF_DEFINE_PEN, name.c_str(), &definition) == 0;
    newName = isDefined ? name : code.Name();
  }
  return next_(code.code, newName.c_str());
}

int32_t DocumentMerger::DefineObject(const flt::Code& code) {
  const auto* const definition = code.NumberAs<FLTOBJECTDEF>();
  const bool isHypergraphic = definition && (definition->flags & FLTOBJECT_STORED) && definition->handler &&
                              EqualNoCase(definition->handler, "HyperGraphic");
  const auto rename = [&](std::string_view type, const std::string& name) {
    return type == "Jump" ? MakeUniqueDestinationName(name) : name;
  };
  if (source_.infobase && isHypergraphic && !RenameAreaTargetsInFile(definition->file, rename))
    return TFERR_FILE;
  return next_(code);
}

// Returns the name under which a link destination in the current source is written to the output. If earlier
// text has a destination with the same name, a number is appended.
std::string DocumentMerger::MakeUniqueDestinationName(std::string_view name) {
  const std::string key = ToLower(name);
  const auto [entry, isNew] = source_.destinationNumbers.try_emplace(key, 0);
  size_t& number = entry->second;
  if (isNew && BelongsToEarlierText(key)) {
    number = std::max<size_t>(source_.documentNumber, 2);
    const auto isUsed = [&](const std::string& other) {
      return IsDestinationInEarlierText(other) || IsDestinationInSourceInfobase(other);
    };
    while (isUsed(ToLower(AppendNumber(name, number)))) ++number;
  }
  return number == 0 ? std::string(name) : AppendNumber(name, number);
}

// Reports whether a destination belongs to earlier text, although the current source may have its own
// destination with the same name. Names in documents that contain a "#" are never changed: they belong to web
// pages, and links from other sources use them. If an infobase contains only a link to the destination, the
// link leads to the earlier text. This is the case if a book was divided into several infobases.
bool DocumentMerger::BelongsToEarlierText(const std::string& name) {
  if (source_.documentNumber != 0 && name.find('#') != name.npos) return false;
  return IsDestinationInEarlierText(name) && (!source_.infobase || IsDestinationInSourceInfobase(name));
}

bool DocumentMerger::IsDestinationInEarlierText(const std::string& name) {
  if (destinations_.contains(name)) return true;
  if (hasText_ && !existingDestinations_) {
    tagTAV* const infobase = GetTargetInfobase();
    tagTAVID id;
    // Listing all destinations can take long in a large infobase, so wait until one has this name.
    if (!infobase || Tav_GetDestinationIDA(infobase, name.c_str(), &id) != TAV_OK) return false;
    existingDestinations_ = ListNamesInText(infobase, kDestinations);
  }
  return existingDestinations_ && existingDestinations_->contains(name);
}

bool DocumentMerger::IsDestinationInSourceInfobase(const std::string& name) {
  if (!source_.infobase) return false;
  if (!source_.infobaseDestinations)
    source_.infobaseDestinations = ListNamesInText(source_.infobase, kDestinations);
  return source_.infobaseDestinations->contains(name);
}

bool DocumentMerger::IsNormalLevel(std::string_view name) {
  if (name.empty() || EqualNoCase(name, "Normal Level")) return true;
  if (!normalLevel_) {
    constexpr tagTAVID kNormal{};
    char infobaseName[TAV_NAME_SIZE] = "";
    if (tagTAV* const infobase = GetTargetInfobase()) Tav_GetLevelNameA(infobase, &kNormal, infobaseName);
    normalLevel_ = infobaseName;
  }
  return EqualNoCase(name, *normalLevel_);
}

std::vector<DocumentMerger::Level>::iterator DocumentMerger::Find(std::string_view name) {
  return std::ranges::find_if(levels_, [&](const Level& level) { return EqualNoCase(level.name, name); });
}

bool DocumentMerger::IsFromEarlierSource(std::vector<Level>::const_iterator level) const {
  return static_cast<size_t>(level - levels_.begin()) < previousLevelCount_;
}

DocumentMerger::MappedLevel* DocumentMerger::FindMappedLevel(std::string_view name) {
  if (source_.mappedLevels.empty() || name.empty()) return nullptr;
  const auto found = source_.mappedLevels.find(ToLower(name));
  return found == source_.mappedLevels.end() ? nullptr : &found->second;
}

}  // namespace framework
