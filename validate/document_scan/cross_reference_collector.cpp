/*
 * Sorts each code by whether it uses, defines, links to, renames or removes a name, and records
 * the name in the validation database. RecordCode tries the groups in turn and leaves the
 * remaining codes to RecordObject. Short names reach the tree through Add, which skips disabled
 * record classes, while queries and commands take the separate path of AddLongName. Whether a use
 * counts as too early depends on the entries made so far, so codes must arrive in the order in
 * which the reader sends them.
 */
#include "validate/document_scan/cross_reference_collector.h"

#include "filters/framework/infobase/strings.enu.h"
#include "filters/kit/default_link_style.h"
#include "platform/code_page.h"
#include "validate/validate.enu.h"

namespace validate {
namespace {

using flt::ToStringView;

// Notes and popup links that name no field fall back on these. IsProvided accepts them in any
// case, so "popup" counts as existing even before it has an entry.
constexpr char kNoteField[] = "Note", kPopupField[] = "Popup";

// The record classes of the items that can be renamed or removed. The series of codes from TF_RENAME_LEVEL on
// is in the same order, and so is the series from TF_REMOVE_LEVEL on. In both, the codes for objects follow.
constexpr TFRC kNamed[] = {kLevels, kParaStyles, kCharStyles, kLinkStyles, kFields, kHighlighters, kGroups};

// Returns whether every infobase that the step "Create" builds contains this name.
bool IsProvided(std::string_view name, TFRC recordClass) {
  if (recordClass == kLevels) return platform::EqualNoCase(name, kNormalLevel);
  return recordClass == kFields &&
         (platform::EqualNoCase(name, kNoteField) || platform::EqualNoCase(name, kPopupField));
}

}  // namespace

std::optional<int32_t> CrossReferenceCollector::RecordCode(const flt::Code& code) {
  // Each of these functions returns true for a code that it handles, even if it recorded nothing,
  // for example because the record class is disabled.
  if (RecordUse(code) || RecordDefinition(code) || RecordLink(code)) return 0;
  // Outside the range of renaming and removing codes, only objects are left. A nullopt from
  // RecordObject tells the caller that the code contains no name.
  if (code.code < TF_RENAME_LEVEL || code.code > TF_REMOVE_CLASS_OBJECT) return RecordObject(code);
  RecordChange(code);
  return 0;
}

bool CrossReferenceCollector::RecordDefinition(const flt::Code& code) {
  const auto define = [&](TFRC recordClass) {
    AddNameAtPosition(code.Name(), recordClass, kDefined);
    return true;
  };
  switch (code.code) {
    case TF_JUMPDEST:
      return define(kDestinations);
    case TF_ADD_LEVEL:
      return define(kLevels);
    case TF_DEFINE_PARA_STYLE:
      return define(kParaStyles);
    case TF_DEFINE_CHAR_STYLE:
      return define(kCharStyles);
    case TF_DEFINE_LINK_STYLE:
      return define(kLinkStyles);
    case TF_DEFINE_FIELD:
      return define(kFields);
    case TF_DEFINE_PEN:
      return define(kHighlighters);
    case TF_DEFINE_GROUP:  // sent after the last record of an infobase, so a group isn't part of a record
      Add(code.Name(), kGroups, kDefined | kImplicit, tree_.documents.Locate(0));
      return true;
    case TF_DEFINE_LEVEL_STYLE:
      // Without data, the style belongs to the normal level. The code only refers to a level, so
      // the entry doesn't get kDefined.
      AddNameAtPosition(code.data ? code.Name() : kNormalLevel, kLevels, kReferenced | kProvided);
      return true;
    case TF_BOOKMARK:
      return define(kBookmarks);
    case TF_DEFINE_NAMED_POPUP:
      AddNameAtPosition(ToStringView(code.DataAs<FLTNOTE>()->title), kNamedPopups, kDefined);
      return true;
    default:
      return false;
  }
}

bool CrossReferenceCollector::RecordUse(const flt::Code& code) {
  const auto apply = [&](TFRC recordClass) {
    UseDefinedName(code.Name(), recordClass, kApplied);
    return true;
  };
  switch (code.code) {
    case TF_RECORD_NEW:
    case TF_APPLY_LEVEL:
      if (structure_.IsNested()) return true;  // only records have levels, not nested texts such as popups
      if (!code.Name().empty()) return apply(kLevels);
      // A record without a level gets the normal one. It is stored with record 0 instead of the
      // current position, and Add turns kApplied into kApplied | kProvided.
      Add(kNormalLevel, kLevels, kApplied, 0);
      return true;
    case TF_PARA_STYLE:
      return apply(kParaStyles);
    case TF_CHAR_STYLE:
      return apply(kCharStyles);
    case TF_FIELD:
      return apply(kFields);
    case TF_PEN:
      return apply(kHighlighters);
    case TF_GROUP:
      // Groups are defined only after the last record, so UseDefinedName would mark ordinary uses
      // as too early.
      AddNameAtPosition(code.Name(), kGroups, kApplied | kProvided);
      return true;
    case TF_NOTE:
      RecordPopupField(code.data ? code.DataAs<FLTNOTE>()->field : nullptr, kNoteField);
      return true;
    case TF_DEFAULT_PARTITION:
      // Only a missing level is recorded here. A level that exists gets no additional use from
      // this code.
      if (!Exists(code.Name(), kLevels)) AddNameAtPosition(code.Name(), kLevels, kUsedEarly);
      return true;
    case TF_PROPERTY_HITLIST:
      // The number of columns is packed into the code's number together with other settings.
      // Columns that don't show a field are skipped.
      for (const auto& column :
           std::span(code.DataAs<FLTHITLISTCOLUMN>(), flt::HitListSettings::Unpack(code.number).count))
        if (column.kind == FLTHITLIST_FIELD && !Exists(ToStringView(column.field), kFields))
          AddNameAtPosition(ToStringView(column.field), kFields, kUsedEarly);
      return true;
    default:
      return false;
  }
}

bool CrossReferenceCollector::RecordLink(const flt::Code& code) {
  // Only links have a default style. RecordLinkStyle dereferences the result of the same lookup,
  // so it must not be called before this check.
  if (!flt::FindDefaultLinkStyle(code.code)) return false;
  const std::string_view style = RecordLinkStyle(code);
  switch (code.code) {
    case TF_JUMP_LINK:
      RecordJump(*code.DataAs<FLTJUMPLINK>());
      break;
    case TF_QUERY_LINK:
      RecordQuery(*code.DataAs<FLTQUERYLINK>());
      break;
    case TF_OBJECT_LINK:
      RecordObjectLink(*code.DataAs<FLTOBJECTLINK>());
      break;
    case TF_POPUP_LINK:
      Add(style, kPopupStyles, kReferenced, 0);
      RecordPopupField(code.data ? code.DataAs<FLTPOPUPLINK>()->field : nullptr, kPopupField);
      break;
    case TF_PROGRAM_LINK:
      AddLongName(code.DataAs<FLTPROGRAMLINK>()->command, kPrograms);
      break;
    case TF_ENDNOTE_LINK:
      AddLongName(code.DataAs<FLTQUERYNOTE>()->query, kEndNotes);
      break;
    case TF_NAMED_POPUP_LINK:
    case TF_DATA_LINK:
      AddNameAtPosition(code.Name(), code.code == TF_DATA_LINK ? kDataObjects : kNamedPopups, kReferenced);
      break;
    case TF_SCRIPT_LINK:
      Add(code.Name(), kScripts, kReferenced, 0);
      break;
    case TF_COMMAND_LINK:
      Add(code.Name(), kCommands, kReferenced, 0);
      break;
    case TF_WWW_URL_LINK:
      AddNameAtPosition(code.Name(), kAddresses, kReferenced);
      break;
    // For other links, the style is all that is recorded, but the code still counts as handled.
    default:
      break;
  }
  return true;
}

// Records the style of a link, and returns the name of the style that the link will have in the infobase.
std::string_view CrossReferenceCollector::RecordLinkStyle(const flt::Code& link) {
  const std::string_view given = flt::GetLinkStyleName(link);
  const char* const defaultStyle = messages_.GetString(flt::FindDefaultLinkStyle(link.code)->nameId);
  // A given style that exists is kept. Otherwise UsesDefaultLinkStyle decides: either the default
  // style replaces the given one, or the given one is recorded and marked with kUsedEarly.
  if (Exists(given, kLinkStyles) || !flt::UsesDefaultLinkStyle(link, defaultStyle)) {
    UseDefinedName(given, kLinkStyles, kApplied);
    return given;
  }
  AddNameAtPosition(defaultStyle, kLinkStyles, kApplied | kProvided);
  return defaultStyle;
}

void CrossReferenceCollector::RecordJump(const FLTJUMPLINK& link) {
  const LinkTarget target(link);
  // The condition tests whether there is a class at all. If HandleXlink returns nullopt, the jump
  // leaves no entry.
  if (const auto recordClass = target.IsInSameInfobase() ? kDestinations : HandleXlink(target, kOtherJumps))
    AddNameAtPosition(ToStringView(link.destination), *recordClass, kReferenced);
}

void CrossReferenceCollector::RecordQuery(const FLTQUERYLINK& link) {
  const LinkTarget target(link);
  if (const auto recordClass = target.IsInSameInfobase() ? kQueries : HandleXlink(target, kOtherQueries))
    AddLongName(link.query, *recordClass);
}

void CrossReferenceCollector::RecordPopupField(const char* field, const char* defaultField) {
  // Because of kProvided and the direct call of AddNameAtPosition, a field that isn't defined yet
  // is not marked with kUsedEarly.
  AddNameAtPosition(ToStringView(field).empty() ? defaultField : field, kFields, kApplied | kProvided);
}

void CrossReferenceCollector::RecordChange(const flt::Code& code) {
  const bool renames = code.code < TF_REMOVE_LEVEL;
  // For example, TF_REMOVE_LEVEL + 2 gives 2, which is kCharStyles. The seven entries of kNamed
  // take 0 to 6, so 7 and above are objects, whose kind GetObjectName determines from the first
  // object code.
  const size_t kind = code.code - (renames ? TF_RENAME_LEVEL : TF_REMOVE_LEVEL);
  const ObjectName subject = kind < std::size(kNamed) ? ObjectName{kNamed[kind], "", code.Name()}
                                                      : GetObjectName(code, renames ? TF_RENAME_BRIXA_OBJECT
                                                                                    : TF_REMOVE_BRIXA_OBJECT);
  // Names of disabled classes are never added, so without this check, changing one would be logged
  // as not defined.
  if (data_.IsDisabled(subject.family)) return;
  const TFRC recordClass = FindRecordClass(subject);
  if (!Exists(subject.name, recordClass)) {
    messages_.FltLogMessage(msg::kNotDefined,
                            {messages_.GetString(GetKindTextId(subject.family)), subject.name});
    return;
  }
  // A provided name can exist without an entry. If the field "Note" is renamed before its first
  // use, Remove finds nothing, and the new name starts with kProvided alone.
  const VDBDATAITEM item = tree_.Remove(subject.name, recordClass).value_or(VDBDATAITEM{.flags = kProvided});
  // The new name takes over the old entry with its flags, so earlier uses are kept.
  if (renames) tree_.Store(code.SecondName(), recordClass, item);
}

void CrossReferenceCollector::Add(std::string_view name, TFRC recordClass, uint32_t flags, uint32_t record) {
  // This comes before the check for disabled classes, so an empty name is logged in either case.
  if (name.empty()) messages_.FltLogMessage(msg::kEmptyName, {uint32_t{recordClass}});
  if (data_.IsDisabled(recordClass)) return;
  tree_.Add(name, recordClass, IsProvided(name, recordClass) ? flags | kProvided : flags, record);
}

void CrossReferenceCollector::AddNameAtPosition(std::string_view name, TFRC recordClass, uint32_t flags) {
  // ToCheckLks passes each code to the structure checker before recording it, so GetRecord already
  // takes the current code into account.
  Add(name, recordClass, flags, tree_.documents.Locate(structure_.GetRecord()));
}

// Bypasses Add, so an empty query or command isn't logged, and the flags are always kReferenced.
void CrossReferenceCollector::AddLongName(const char* name, TFRC recordClass) {
  if (!data_.IsDisabled(recordClass))
    tree_.AddLongName(ToStringView(name), recordClass, kReferenced,
                      tree_.documents.Locate(structure_.GetRecord()));
}

void CrossReferenceCollector::UseDefinedName(std::string_view name, TFRC recordClass, uint32_t flags) {
  // Exists runs before the name is added, so it sees only what earlier codes have recorded.
  AddNameAtPosition(name, recordClass, Exists(name, recordClass) ? flags : flags | kUsedEarly);
}

bool CrossReferenceCollector::Exists(std::string_view name, TFRC recordClass) {
  const VDBDATAITEM* item = tree_.Retrieve(name, recordClass);
  // An entry alone doesn't prove that a name exists, because mere uses create entries too.
  // IsProvided is asked only if there is no entry.
  return item ? item->Exists() : IsProvided(name, recordClass);
}

std::optional<TFRC> CrossReferenceCollector::HandleXlink(const LinkTarget& target, TFRC linkClass) {
  if (!target.CanBeChecked() || data_.IsDisabled(linkClass)) return std::nullopt;
  // Reached only for targets that can be checked, so the names of other infobases aren't stored.
  return tree_.StoreXLinkData(target.name, linkClass);
}

}  // namespace validate
