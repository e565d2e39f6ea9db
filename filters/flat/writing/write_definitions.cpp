// What goes into the definition file, and the files of objects.
#include <utility>

#include "filters/flat/flat.enu.h"
#include "filters/flat/writing/writer.h"
#include "platform/code_page.h"
#include "platform/file.h"
#include "platform/path.h"

namespace flat {
namespace {

using flt::Code;
using flt::TextOf;

// Turns the codes that define things into text in the definition file, and finds or fills the
// files of objects that this text names. Definition hands a code to the method for its kind, which
// builds the text up to its closing bracket; Define then ends an open list of levels, writes the
// banner and adds the bracket. The result TFERR_NOT_HANDLED declines a code, while 0 also stands
// for a definition that is skipped. isOlder_ decides in many places which form is written, and
// objects_ gives out the paths for object files.
constexpr int32_t kPropertyNotWritten = 111;
constexpr char kNormalLevel[] = "Normal Level";

// The older format knows pictures as metafiles only.
std::string_view OlderHandler(const char* handler) {
  return TextOf(handler) == "Picture" ? "Metafile" : TextOf(handler);
}

// The number of the code packs a pane letter, a value and a mode, and Definition reads the mode
// itself. Pane 'r', the name Oak and the value 3 give REF,Oak,3 if Spell leaves the name as it is;
// a value of 0 drops the last part.
std::string Wallpaper(const Code& code) {
  const flt::WallpaperWord word = flt::WallpaperWord::Of(code.number);
  std::string pane = "DOC";
  // Just the first letter is compared, so the names in this list must begin with different
  // letters. A letter that matches none of them keeps DOC.
  for (const char* name : {"TOC", "REF", "HIT", "OBJ"})
    if (name[0] == platform::ToUpper(word.pane)) pane = name;
  return pane + ',' + Spell(code.Name()) + (word.value ? ',' + std::to_string(word.value) : "");
}

}  // namespace

int32_t ToTMF::Definition(const Code& code) {
  if (code.code == TF_WALLPAPER)
    return isOlder_ ? TFERR_NOT_HANDLED
                    : InformationText("WP"_w, Wallpaper(code), flt::WallpaperWord::Of(code.number).mode);
  if (code.code == TF_31_TITLE_PAGE) {
    const auto& object = *code.Data<FLTOBJECTNAME>();
    return isOlder_ ? InformationText(
                          "TP"_w, Spell(TextOf(object.name)) + ',' + Spell(OlderHandler(object.className)), 0)
                    : TFERR_NOT_HANDLED;
  }
  // Wallpapers and title pages are dealt with above this test because they go through
  // InformationText, and so are accepted without definitions too.
  if (!hasDefinitions_) return TFERR_NOT_HANDLED;
  // These range tests depend on the order of the code values: a new code placed between two ends
  // goes to the same method.
  if (code.code >= TF_OK_BRIXA_OBJECT && code.code <= TF_OK_CLASS_OBJECT) return NameObjectFile(code);
  if (code.code >= TF_DEFINE_BRIXA_OBJECT && code.code <= TF_DEFINE_CLASS_OBJECT) return DefineObject(code);
  if (code.code >= TF_RENAME_LEVEL && code.code <= TF_REMOVE_CLASS_OBJECT) return RenameOrRemove(code);

  switch (code.code) {
    case TF_ADD_LEVEL:
      WriteBanner(definitions_, msg::kLevelsBanner);
      // The first level opens the list and later ones add a comma, so One and Two give LN:One,Two
      // with the bracket left to EndLevelList.
      definitions_.out << (std::exchange(isLevelListOpen_, true) ? "," : "<LN:") << Spell(code.Name());
      return 0;
    case TF_END_LIST:
      EndLevelList();
      return 0;
    case TF_DEFINE_LEVEL_STYLE:
    case TF_DEFINE_PARA_STYLE:
      return DefineParagraphStyle(code);
    case TF_DEFINE_CHAR_STYLE:
      return DefineCharacterStyle(msg::kCharStylesBanner, "<ST:" + Spell(code.Name()) + ",CS",
                                  code.StyleDefinition());
    case TF_DEFINE_LINK_STYLE:
      return DefineCharacterStyle(msg::kLinkStylesBanner, "<ST:" + Spell(code.Name()) + ",LK",
                                  code.StyleDefinition());
    case TF_DEFINE_PEN:
      return DefineCharacterStyle(msg::kPensBanner, "<PD:" + Spell(code.Name()), code.StyleDefinition());
    case TF_DEFINE_FIELD:
      return DefineField(code);
    case TF_DEFINE_GROUP:
      return isOlder_ ? 0
                      : Define(msg::kGroupsBanner,
                               "<GR:" + Spell(code.Name()) + OptionalId(code.Block<tagTAVID>()));
    case TF_DEFAULT_PARTITION:
      return isOlder_ ? 0 : Define({}, "<PR:" + Spell(code.Name()) + spelling_.Mode(code.number));
    case TF_RECONCILE_OPTION: {
      const auto& option = *code.Data<FLTRECONCILEOPTION>();
      // A style sheet declines the option, while another document skips every kind except append.
      if (isStyleSheet_ || option.kind != kReconcileAppend) return isStyleSheet_ ? TFERR_NOT_HANDLED : 0;
      return Define(msg::kInformationBanner, "<RC:AP" + (isOlder_ ? "" : ':' + std::to_string(option.value)) +
                                                 spelling_.Mode(code.number));
    }
    case TF_DEFINE_PROPERTY:
      return DefineProperty(code);
    case TF_PROPERTY_HITLIST:
      return DefineHitList(code);
    case TF_PROPERTY_TAV_FONT:
      return DefineFont(code);
    default:
      // Whatever has no case of its own is written as a DI code, so a new kind of definition needs
      // a case above.
      return Define({}, "<DI:" + Spell(code.Name()));
  }
}

// `code` lacks its ">".
int32_t ToTMF::Define(std::optional<uint32_t> banner, const std::string& code) {
  // Tested before anything is written, so a refused code leaves the file and the open list as they
  // were. contents_ must not be empty here.
  if (contents_.back().isQuoted) return TFERR_REFUSED;
  // Without this the new code would land inside the unfinished LN code.
  EndLevelList();
  if (banner) WriteBanner(definitions_, *banner);
  definitions_.out << code << '>' << kLineEnd;
  return 0;
}

// Both TF_END_LIST and Define come here. Resetting the flag in the same step keeps the bracket
// from being written twice.
void ToTMF::EndLevelList() {
  if (std::exchange(isLevelListOpen_, false)) definitions_.out << '>' << kLineEnd;
}

// Shared by styles, pens, fields and fonts: `start` brings all that comes before the character
// format. A paragraph format in the definition is not read.
int32_t ToTMF::DefineCharacterStyle(uint32_t banner, const std::string& start,
                                    const tagFLTCHARPARADEF& definition) {
  const std::string format =
      definition.charFormat ? spelling_.Character(*definition.charFormat, spelling_.List()) : "";
  return Define(banner, start + format + spelling_.Mode(definition.mode) + OptionalId(definition.id, "; "));
}

int32_t ToTMF::DefineParagraphStyle(const Code& code) {
  const bool isLevel = code.code == TF_DEFINE_LEVEL_STYLE;
  const tagFLTCHARPARADEF definition = code.StyleDefinition();
  // A next style without a name counts as none, whatever its kind says.
  const Word next = TextOf(definition.nextName).empty() ? kNoWord : WordOf(kNextKinds, definition.nextKind);
  std::string text = (isLevel ? "<LE:" : "<PA:") + Spell(code.data ? code.Name() : kNormalLevel);
  // The older format gets a next level in every level definition. One followed by Two under the
  // word NL gives LE:One,Two there and LE:One; NL:Two in the newer format. With another word, or
  // none, the older format gets Normal Level.
  if (isOlder_ && isLevel) text += ',' + Spell(next == "NL"_w ? definition.nextName : kNormalLevel);
  // Paragraph styles lose their next style in the older format, since neither of these two lines
  // applies to them.
  if (!isOlder_ && next) text += "; " + Letters(next) + ':' + Spell(definition.nextName);
  if (definition.charFormat) text += spelling_.Character(*definition.charFormat, spelling_.List(false));
  if (definition.paraFormat) text += spelling_.Paragraph(*definition.paraFormat, spelling_.List(false));
  return Define(isLevel ? msg::kLevelsBanner : msg::kParaStylesBanner,
                text + spelling_.Mode(definition.mode) + OptionalId(definition.id, "; "));
}

int32_t ToTMF::DefineField(const Code& code) {
  const tagFLTFIELDDEF field = code.FieldDefinition();
  // A block of another size, or a type of 0, is taken as a text field with the usual options. The
  // mode, identifier and format are still used.
  const bool isWhole = code.Block<tagFLTFIELDDEF>()->size == sizeof field && field.type != 0;
  const uint32_t type = isWhole ? field.type : kTextField,
                 options = isWhole ? field.indexOptions : kUsualIndexOptions;
  const Word typeWord = WordOf(kFieldTypes, type);
  // Upper and lower case make no difference, so NOTE is skipped too. A type without a word is
  // skipped in the older format, while the newer one writes its number after UR.
  if (platform::EqualNoCase(code.Name(), "Note") || platform::EqualNoCase(code.Name(), "Popup") ||
      (isOlder_ && !typeWord))
    return 0;

  std::string text =
      "<FE:" + Spell(code.Name()) + ',' + (typeWord ? Letters(typeWord) : "UR:" + std::to_string(type));
  if (type != kTextField && !TextOf(field.picture).empty()) text += ',' + Spelling::Quoted(field.picture);
  std::string list;
  for (const auto& [word, bit] : kIndexOptions)
    if (options & bit) list += (list.empty() ? "" : ",") + Letters(word);
  if (list.empty()) list = "NO";
  // The usual options are left unsaid. The older format can say EX, and just when the options
  // equal kIndexWords exactly; other sets are logged as lost, with the field itself still written.
  if (options != kUsualIndexOptions) {
    if (!isOlder_ || options == kIndexWords) {
      text += isOlder_ ? ",EX" : ",IX:" + list;
    } else {
      FltLogMessage(msg::kIndexOptionsLost, {list});
    }
  }
  return DefineCharacterStyle(msg::kFieldsBanner, text,
                              {.mode = field.mode, .id = field.id, .charFormat = field.charFormat});
}

int32_t ToTMF::DefineFont(const Code& code) {
  if (isOlder_ || code.Name().empty()) return 0;
  const flt::FontWord word = flt::FontWord::Of(code.number);
  // The font travels as a character format so that DefineCharacterStyle can write it. The pointer
  // to this local object is used during that call alone.
  flt::CFltChar format;
  format.setFont(code.Name(), word.family, word.charSet);
  format.setPoints(word.points);
  return DefineCharacterStyle(msg::kPropertiesBanner, "<DF", {.mode = word.mode, .charFormat = &format});
}

int32_t ToTMF::DefineHitList(const Code& code) {
  const flt::HitListWord word = flt::HitListWord::Of(code.number);
  std::string columns;
  // The count comes from the packed number and must not exceed the length of the array in the
  // data.
  for (const FLTHITLISTCOLUMN& column : std::span(code.Data<FLTHITLISTCOLUMN>(), word.count)) {
    const Word kind = WordOf(kColumnKinds, column.kind);
    // Skipped columns leave no stray separator, since that depends on what is in the text so far.
    // An FD column for Date with a width of 900 becomes FD:Date,900. If no column remains, no code
    // is written.
    if (!kind || (kind == "FD"_w && TextOf(column.field).empty())) continue;
    columns += (columns.empty() ? "" : "; ") + Letters(kind) + ':';
    columns += (kind == "FD"_w ? Spell(column.field) + ',' : "") + std::to_string(column.width);
  }
  return columns.empty() ? 0 : Define(msg::kPropertiesBanner, "<HL: " + columns + spelling_.Mode(word.mode));
}

int32_t ToTMF::RenameOrRemove(const Code& code) {
  const bool renames = code.code < TF_REMOVE_LEVEL;
  // Counts the kind from the first code of its block, so rename and remove codes must list the
  // same kinds in the same order. Renaming the level One to Book gives RN:LE:One,Book.
  const uint32_t kind = code.code - (renames ? TF_RENAME_LEVEL : TF_REMOVE_LEVEL);
  std::string text = renames ? "<RN:" : "<XX:";
  if (kind >= kFirstObjectKind) text += "OD:";
  if (kind != kOlderObjectKind) text += Letters(WordOf(kItemKinds, kind)) + ':';
  if (kind < kOlderObjectKind) {
    text += Spell(code.Name());
  } else {
    text += Spell(TextOf(code.Data<FLTOBJECTNAME>()->name)) + ',' +
            Spell(TextOf(code.Data<FLTOBJECTNAME>()->className));
  }
  return Define({}, renames ? text + ',' + Spell(code.SecondName()) : text);
}

// Answers where the file of an object should go by filling in the path in the block of the
// question itself.
int32_t ToTMF::NameObjectFile(const Code& question) {
  const bool isOfClass = question.code == TF_OK_CLASS_OBJECT;
  const std::string_view className =
      isOfClass && question.data ? TextOf(question.Data<FLTOBJECTNAME>()->className) : "";
  // The newer format takes every class object and the other codes except TF_OK_31_OBJECT. The
  // older one takes that code, and class objects of kTemplateClass.
  const bool isTaken =
      isOfClass ? !isOlder_ || className == kTemplateClass : isOlder_ == (question.code == TF_OK_31_OBJECT);
  if (!isTaken || isStyleSheet_) return TFERR_NOT_HANDLED;
  auto* object = question.Block<FLTOBJECTDEF>();
  // A path that is already set is kept, and objects_ gets no new entry.
  if (!object || !TextOf(object->file).empty()) return 0;
  const bool isMetafile = question.code == TF_OK_31_OBJECT && TextOf(object->handler) == "Picture";
  // Kept in a member because the block receives a pointer to its characters. The pointer stays
  // good until the next object is named.
  objectPath_ =
      objects_.Add(className, TextOf(object->originalFile), isMetafile ? "WMF" : TextOf(object->type));
  object->file = objectPath_.c_str();
  if (isMetafile) object->format = "WMF";
  return 0;
}

// Swaps the folder of definitions_.place for that of definitions_.path. With /tmp/x/out.def and
// /docs/out.def, /tmp/x/a.png becomes /docs/a.png. The slash in the test keeps /tmp/xy from
// matching /tmp/x, and a place elsewhere comes back unchanged.
std::string ToTMF::FindLastingPath(std::string_view place) const {
  const std::string written = platform::GetDir(definitions_.place);
  return place.starts_with(written + '/')
             ? platform::GetDir(definitions_.path).append(place.substr(written.size()))
             : std::string(place);
}

// A path below the folder of the definition file becomes relative to it, so /docs/a.png turns into
// a.png. The older format and writesFullPaths_ keep the full path.
std::string ToTMF::SpellFile(std::string_view place) const {
  const std::string path = FindLastingPath(place), folder = platform::GetDir(definitions_.path) + '/';
  return Spell(!writesFullPaths_ && !isOlder_ && path.starts_with(folder) ? path.substr(folder.size())
                                                                          : path);
}

int32_t ToTMF::DefineObject(const Code& code) {
  if (code.code == TF_DEFINE_31_OBJECT && !isOlder_) return TFERR_NOT_HANDLED;
  const FLTOBJECTDEF& object = *code.Block<FLTOBJECTDEF>();
  // Class objects bring a name together with a class. The other codes bring a plain string, and
  // their class stays empty.
  const FLTOBJECTNAME full = code.code == TF_DEFINE_CLASS_OBJECT ? *code.Data<FLTOBJECTNAME>()
                                                                 : FLTOBJECTNAME{.name = code.Data<char>()};
  const std::string_view className = TextOf(full.className);
  const std::string name = Spell(TextOf(full.name));

  std::string path(TextOf(object.file));
  // The definition must name a file that lasts, so a temporary one is copied first unless objects_
  // holds its path already.
  if (object.flags & FLTOBJECT_TEMPORARY && !objects_.Holds(path)) {
    const std::string lasting =
        objects_.Add(className, object.originalFile ? object.originalFile : path, TextOf(object.type));
    // A failed copy returns before any definition is written, so no code points to a missing copy.
    if (const int error = flt::CopyFile(path, lasting, platform::kOpenReplace))
      return FailBecause(TFERR_FILE, FindLastingPath(lasting) + ": " + FileErrorText(error));
    path = lasting;
  }
  if (code.code == TF_DEFINE_31_OBJECT) {
    const bool hasFormat = TextOf(object.handler) != "Picture" && !TextOf(object.format).empty();
    return Define(msg::kOlderObjectsBanner, "<OD:" + name + ',' + Spell(OlderHandler(object.handler)) + ',' +
                                                SpellFile(path) +
                                                (hasFormat ? ',' + Spell(object.format) : "") + ",CP");
  }

  std::string rest = ',' + SpellFile(path);
  if (className != kTemplateClass && object.flags & FLTOBJECT_LINKED) rest += ",LI";
  if (className != kTemplateClass && object.flags & FLTOBJECT_ICONIC) rest += ",IC";
  rest += spelling_.Mode(object.mode) + OptionalId(object.id);
  const std::string handler = ',' + Spell(TextOf(object.handler));
  if (code.code == TF_DEFINE_BRIXA_OBJECT)
    return Define(msg::kObjectsBanner, "<OD:FO:" + name + handler + rest);
  // The version is split at its lowest byte, so 0x0201 is written as 2.1.
  if (code.code == TF_DEFINE_OLE_OBJECT)
    return Define(msg::kOleObjectsBanner,
                  "<OD:OL:" + name +
                      common::FormatPrintf(",%u.%u", {object.version >> 8, object.version & 0xFF}) + rest);
  if (className == kDataClass) return Define(msg::kDataBanner, "<OD:DL:" + name + handler + rest);
  if (className == kTemplateClass) return Define(msg::kTemplatesBanner, "<QT:" + name + rest);
  // Classes other than those of data and templates end here, with the class name in the place of
  // the handler.
  return Define({}, "<OD:CL:" + name + ',' + Spell(className) + rest);
}

int32_t ToTMF::DefineProperty(const Code& code) {
  constexpr size_t kLongestKeptName = 8;
  if (isStyleSheet_) return TFERR_NOT_HANDLED;
  const FLTPROPERTYDEF& property = *code.Block<FLTPROPERTYDEF>();
  const std::string name(code.Name());
  // A name of up to eight characters becomes the file name, such as Planting.IP. For a longer one,
  // objects_ gets an empty name.
  const std::string path =
      objects_.Add(kPropertyClass, name.size() <= kLongestKeptName ? name + ".IP" : "", "IP");
  flt::OutputFile file(*this);
  // An error on opening becomes kPropertyNotWritten, while an error on closing is returned as it
  // is.
  if (file.Open(path, FindLastingPath(path))) return kPropertyNotWritten;
  if (property.data) file << std::string_view(static_cast<const char*>(property.data), property.length);
  // The definition follows only after the file has closed without an error, so it never names a
  // file that failed to be written.
  if (const int32_t result = file.Close()) return result;
  return Define(msg::kPropertiesBanner,
                "<OD:IP:" + Spell(name) + ',' + SpellFile(path) + spelling_.Mode(property.mode));
}

}  // namespace flat
