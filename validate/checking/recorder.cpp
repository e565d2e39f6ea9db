/*
 * Turns filter codes into entries of the name tree, with flags that tell whether a name was
 * defined, applied, referenced, provided or used too early. Take offers a code to the handlers for
 * uses, definitions and links, and the first that recognizes it ends the search; what is left is a
 * rename, a removal or a matter for TakeObject. Most entries pass through Add, which leaves out
 * classes that are turned off. Codes must arrive in document order, because Exists judges a name
 * by what the tree holds at that moment, and positions come from the record that structure_ has
 * reached.
 */
#include "validate/checking/recorder.h"

#include "filters/framework/infobase/strings.enu.h"
#include "filters/kit/link_style.h"
#include "platform/code_page.h"
#include "validate/validate.enu.h"

namespace validate {
namespace {

using flt::TextOf;

constexpr char kNoteField[] = "Note", kPopupField[] = "Popup";

// In the order of the codes that rename and remove them. Objects follow.
constexpr TFRC kNamed[] = {kLevels, kParaStyles, kCharStyles, kLinkStyles, kFields, kHighlighters, kGroups};

// Every infobase that the Create step makes has these.
bool IsProvided(std::string_view name, TFRC recordClass) {
  // Case is ignored, and the class matters: "POPUP" is provided as a field, but not as a group.
  if (recordClass == kLevels) return platform::EqualNoCase(name, kNormalLevel);
  return recordClass == kFields &&
         (platform::EqualNoCase(name, kNoteField) || platform::EqualNoCase(name, kPopupField));
}

}  // namespace

std::optional<int32_t> Recorder::Take(const flt::Code& code) {
  if (TakeUse(code) || TakeDefinition(code) || TakeLink(code)) return 0;
  // Codes outside the rename and remove range go to TakeObject, whose answer may also be none.
  // Inside the range the answer is 0, even if the change is refused.
  if (code.code < TF_RENAME_LEVEL || code.code > TF_REMOVE_CLASS_OBJECT) return TakeObject(code);
  TakeChange(code);
  return 0;
}

bool Recorder::TakeDefinition(const flt::Code& code) {
  const auto define = [&](TFRC recordClass) {
    AddPos(code.Name(), recordClass, kDefined);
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
    case TF_DEFINE_GROUP:  // those of an infobase come behind its last record
      Add(code.Name(), kGroups, kDefined | kImplicit, tree_.documents.Locate(0));
      return true;
    // Without data the code means the normal level. The entry counts as provided, so the level
    // needs no earlier definition.
    case TF_DEFINE_LEVEL_STYLE:
      AddPos(code.data ? code.Name() : kNormalLevel, kLevels, kReferenced | kProvided);
      return true;
    case TF_BOOKMARK:
      Add(code.Name(), kBookmarks, kDefined, 0);
      return true;
    case TF_DEFINE_NAMED_POPUP:
      AddPos(TextOf(code.Data<FLTNOTE>()->title), kNamedPopups, kDefined);
      return true;
    default:
      return false;
  }
}

bool Recorder::TakeUse(const flt::Code& code) {
  const auto apply = [&](TFRC recordClass) {
    Use(code.Name(), recordClass, kApplied);
    return true;
  };
  switch (code.code) {
    case TF_RECORD_NEW:
    case TF_APPLY_LEVEL:
      // The code still counts as recognized inside a nested text, so no other handler sees it.
      if (structure_.IsNested()) return true;  // only records have levels
      if (!code.Name().empty()) return apply(kLevels);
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
      // Unlike the styles above, a group may be applied before its definition, so it is added as
      // provided instead of going through Use.
      AddPos(code.Name(), kGroups, kApplied | kProvided);
      return true;
    case TF_NOTE:
      TakePopupField(code.data ? code.Data<FLTNOTE>()->field : nullptr, kNoteField);
      return true;
    case TF_DEFAULT_PARTITION:
      // Only a level that doesn't exist yet is entered. The entry says that it was used early, not
      // that it was applied.
      if (!Exists(code.Name(), kLevels)) AddPos(code.Name(), kLevels, kUsedEarly);
      return true;
    case TF_PROPERTY_HITLIST:
      for (const auto& column :
           std::span(code.Data<FLTHITLISTCOLUMN>(), flt::HitListWord::Of(code.number).count))
        if (column.kind == FLTHITLIST_FIELD && !Exists(TextOf(column.field), kFields))
          AddPos(TextOf(column.field), kFields, kUsedEarly);
      return true;
    default:
      return false;
  }
}

bool Recorder::TakeLink(const flt::Code& code) {
  // Codes without a default link style are not links. This test also lets TakeLinkStyle
  // dereference the result of the same lookup.
  if (!flt::FindDefaultLinkStyle(code.code)) return false;
  const std::string_view style = TakeLinkStyle(code);
  switch (code.code) {
    case TF_JUMP_LINK:
      TakeJump(*code.Data<FLTJUMPLINK>());
      break;
    case TF_QUERY_LINK:
      TakeQuery(*code.Data<FLTQUERYLINK>());
      break;
    case TF_OBJECT_LINK:
      TakeObjectLink(*code.Data<FLTOBJECTLINK>());
      break;
    case TF_POPUP_LINK:
      // Takes the style that TakeLinkStyle chose, which may be the default one instead of the name
      // in the code.
      Add(style, kPopupStyles, kReferenced, 0);
      TakePopupField(code.data ? code.Data<FLTPOPUPLINK>()->field : nullptr, kPopupField);
      break;
    case TF_PROGRAM_LINK:
      AddLongName(code.Data<FLTPROGRAMLINK>()->command, kPrograms);
      break;
    case TF_ENDNOTE_LINK:
      AddLongName(code.Data<FLTQUERYNOTE>()->query, kEndNotes);
      break;
    case TF_NAMED_POPUP_LINK:
    case TF_DATA_LINK:
      AddPos(code.Name(), code.code == TF_DATA_LINK ? kDataObjects : kNamedPopups, kReferenced);
      break;
    case TF_SCRIPT_LINK:
      Add(code.Name(), kScripts, kReferenced, 0);
      break;
    case TF_COMMAND_LINK:
    case TF_WWW_URL_LINK:
      Add(code.Name(), code.code == TF_COMMAND_LINK ? kCommands : kAddresses, kReferenced, 0);
      break;
    // Other links leave only their style in the tree.
    default:
      break;
  }
  return true;
}

// Gives the style that the link will have.
std::string_view Recorder::TakeLinkStyle(const flt::Code& link) {
  const std::string_view given = flt::GetLinkStyleName(link);
  const char* const usual = messages_.String(flt::FindDefaultLinkStyle(link.code)->name);
  // The given name is kept if it exists or if the link doesn't mean the default style. Otherwise
  // the usual style is entered as provided, so it is never reported as used early.
  if (Exists(given, kLinkStyles) || !flt::MeansDefaultLinkStyle(link, usual)) {
    Use(given, kLinkStyles, kApplied);
    return given;
  }
  AddPos(usual, kLinkStyles, kApplied | kProvided);
  return usual;
}

void Recorder::TakeJump(const FLTJUMPLINK& link) {
  const LinkTarget target(link);
  // A target elsewhere gets its class from HandleXlink. If that returns none, the link is not
  // entered.
  if (const auto recordClass = target.IsOwn() ? kDestinations : HandleXlink(target, kOtherJumps))
    AddPos(TextOf(link.destination), *recordClass, kReferenced);
}

void Recorder::TakeQuery(const FLTQUERYLINK& link) {
  const LinkTarget target(link);
  if (const auto recordClass = target.IsOwn() ? kQueries : HandleXlink(target, kOtherQueries))
    AddLongName(link.query, *recordClass);
}

void Recorder::TakePopupField(const char* given, const char* usual) {
  AddPos(TextOf(given).empty() ? usual : given, kFields, kApplied | kProvided);
}

void Recorder::TakeChange(const flt::Code& code) {
  const bool renames = code.code < TF_REMOVE_LEVEL;
  // The offset from the first code of its group selects the class: TF_REMOVE_LEVEL + 2 gives kind
  // 2, kCharStyles. From 7 on, the code concerns an object.
  const size_t kind = code.code - (renames ? TF_RENAME_LEVEL : TF_REMOVE_LEVEL);
  const ObjectName subject =
      kind < std::size(kNamed) ? ObjectName{kNamed[kind], "", code.Name()}
                               : NameObject(code, renames ? TF_RENAME_BRIXA_OBJECT : TF_REMOVE_BRIXA_OBJECT);
  // Must come before the search, since names of a disabled class are not entered and would be
  // logged as undefined.
  if (whole_.IsDisabled(subject.family)) return;
  const TFRC recordClass = FindClass(subject);
  if (!Exists(subject.name, recordClass)) {
    messages_.FltLogMessage(msg::kNotDefined, {messages_.String(KindText(subject.family)), subject.name});
    return;
  }
  // A provided name can exist without an entry, for example the field "Popup" before its first
  // use. It then gets a fresh item, so that a rename carries the provided flag to the new name.
  const VDBDATAITEM item = tree_.Remove(subject.name, recordClass).value_or(VDBDATAITEM{.flags = kProvided});
  if (renames) tree_.Store(code.SecondName(), recordClass, item);
}

void Recorder::Add(std::string_view name, TFRC recordClass, uint32_t flags, uint32_t record) {
  // Logged even if the class is turned off. In other classes the empty name is entered all the
  // same.
  if (name.empty()) messages_.FltLogMessage(msg::kEmptyName, {uint32_t{recordClass}});
  if (whole_.IsDisabled(recordClass)) return;
  tree_.Add(name, recordClass, IsProvided(name, recordClass) ? flags | kProvided : flags, record);
}

void Recorder::AddPos(std::string_view name, TFRC recordClass, uint32_t flags) {
  Add(name, recordClass, flags, tree_.documents.Locate(structure_.GetRecord()));
}

void Recorder::AddLongName(const char* name, TFRC recordClass) {
  // Bypasses Add, so it needs its own test for disabled classes.
  if (!whole_.IsDisabled(recordClass))
    tree_.AddLongName(TextOf(name), recordClass, kReferenced, tree_.documents.Locate(structure_.GetRecord()));
}

void Recorder::Use(std::string_view name, TFRC recordClass, uint32_t flags) {
  // Exists is asked before the name is entered, so the answer reflects only earlier codes.
  AddPos(name, recordClass, Exists(name, recordClass) ? flags : flags | kUsedEarly);
}

bool Recorder::Exists(std::string_view name, TFRC recordClass) {
  const VDBDATAITEM* item = tree_.Retrieve(name, recordClass);
  // Having an entry is not enough, since a mere use creates one too; the item decides. Without an
  // entry, only provided names exist.
  return item ? item->Exists() : IsProvided(name, recordClass);
}

std::optional<TFRC> Recorder::HandleXlink(const LinkTarget& target, TFRC kind) {
  if (!target.CanBeChecked() || whole_.IsDisabled(kind)) return std::nullopt;
  return tree_.StoreXLinkData(target.name, kind);
}

}  // namespace validate
