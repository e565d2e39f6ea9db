// For tests: sends a document with every kind of code, each as the reader of flat files would send it.
#pragma once

#include <deque>
#include <random>

#include "filters/flat/syntax/words.h"
#include "filters/kit/filter.h"
#include "filters/kit/formats.h"

namespace flat {

// The sink keeps the address of the writer, so the writer has to outlive it and everything sent
// through it.
inline flt::CodeSink SinkOf(flt::CToFilter& writer) {
  // Captures nothing and gets the writer back through the void pointer; the parameter hides the
  // outer name.
  const auto write = [](void* writer, TFCODE code, const void* data, uintptr_t number) {
    return static_cast<flt::CToFilter*>(writer)->WriteCode({code, data, number});
  };
  return {write, &writer};
}

// Sends its codes straight to the sink, drawing every choice from one seeded generator. Within one
// build a seed gives the same document again. Adding, removing or reordering a draw changes
// everything after it, and the order in which the arguments of one call are drawn is left to the
// compiler.
class RandomDocument {
 public:
  RandomDocument(uint32_t seed, flt::CodeSink out) : random_(seed), out_(out) {}

  // Definitions go first, then title, author, footer and a named popup, and last eight records.
  // Call order matters, since all parts share the random state.
  void Send() {
    for (int i = 0; i < 12; ++i) Definition();
    out_(TF_TITLE, Name(), Mode());
    Apart(TF_AUTHOR, TF_END_RESOURCE, [&] { out_.Text(Name()), out_(TF_END_LINE); });
    // The generated part closes the footer, with a number from 1 to 8.
    Apart(TF_FOOTER, TF_END_FOOTER, [&] { Paragraphs(kHeader), out_(TF_GENERATE, nullptr, 1 + Below(8)); });
    const FLTNOTE popup{.title = Name(), .width = Size(), .height = Size()};
    out_(TF_DEFINE_NAMED_POPUP, &popup, Mode());
    Paragraphs(kPopup), out_(TF_END_NAMED_POPUP);
    for (int i = 0; i < 8; ++i) {
      // Only a record with a level can have its own heading.
      const bool hasLevel = Below(2), hasOwnHeading = hasLevel && Below(2);
      // The heading is announced before the record starts, begun right behind it and ended after
      // the paragraphs, so the level's name and the text of the record both lie within it.
      if (hasOwnHeading) out_(TF_CUSTOM_HEADING, nullptr, FLTHEADING_ANNOUNCE);
      out_(TF_RECORD_NEW, hasLevel ? Name() : nullptr, Id());
      if (hasOwnHeading) out_(TF_CUSTOM_HEADING, nullptr, FLTHEADING_BEGIN);
      if (hasLevel) out_.Text(Name());
      Paragraphs(kRecord);
      if (hasOwnHeading) out_(TF_CUSTOM_HEADING, nullptr, FLTHEADING_END);
    }
  }

 private:
  // Where paragraphs stand decides how many of the pieces in Paragraphs can be drawn.
  enum Place { kRecord, kPopup, kHeader };

  // Gives 0 to limit - 1. The limit must not be 0, as it divides.
  uint32_t Below(uint32_t limit) { return random_() % limit; }
  // Two times out of three 1 to 2000, otherwise 1 to 20000. It is never 0, so a negated result is
  // always below zero.
  int32_t Twips() { return 1 + Below(Below(3) ? 2000 : 20000); }
  uint32_t Size() { return 1 + Below(65535); }
  // Stays within three bytes, the range that three colour parameters can express.
  uint32_t Color() { return Below(1 << 24); }
  uint32_t Mode() { return Below(4); }
  template <size_t kCount>
  uint32_t OneOf(const Meaning (&table)[kCount]) {
    return table[Below(kCount)].value;
  }
  // Half the time there is no id. The others are kept in ids_, so the pointer stays good while the
  // document object lives.
  const tagTAVID* Id() {
    return Below(2) ? nullptr : &ids_.emplace_back(tagTAVID{Color(), 0, Below(2), Below(2) * Color()});
  }
  // Joins at least one piece, so a name is never empty. The pieces hold delimiters, quotes, angle
  // brackets, words that look like codes, the end of a comment and bytes above 0x7F, which the
  // writer must get through unharmed.
  const char* Name() {
    static const char* const kPieces[] = {"ID", "CH",  "RP",   "FD",   "ZM",   "RH", "LI",
                                          "BD", "oak", " ",    "\"",   ",",    ";",  ":",
                                          "<",  ">",   "\x8A", "\xB5", "\xE4", "12", "</CM>x"};
    std::string& name = names_.emplace_back();
    // Another piece follows only while the name is shorter than 20, so the longest has 25
    // characters: 19 and the six of the last piece.
    do name += kPieces[Below(std::size(kPieces))];
    while (Below(2) && name.size() < 20);
    // Points into names_, whose elements stay in place when more are added.
    return name.c_str();
  }
  // The commas fix the order: begin with a mode, then the content, then the end.
  void Apart(TFCODE begin, TFCODE end, auto content) { out_(begin, nullptr, Mode()), content(), out_(end); }

  // Fills every member whether or not the mask names it, so that a writer which ignores the mask
  // shows up in the output.
  flt::CFltChar Character() {
    flt::CFltChar format;
    // Each attribute is switched on with 1; underline can also be 2.
    for (const auto& [word, bit, member] : kAttributes)
      format.*member = 1 + (bit == TAVCHAR_UNDERLINE && Below(2));
    // Half of the character sets come from the table, a quarter are 1 and a quarter 238.
    format.setFont(Name(), Below(6), Below(2) ? OneOf(kCharSets) : Below(2) ? 1 : 238);
    format.fontSize = 241 + Below(1000);
    format.textColor = Color(), format.backColor = Color(), format.offset = Below(2) ? Twips() : -Twips();
    // Joining two random numbers with "and" sets each of the 13 bits one time in four. The mask
    // can be 0, which Paragraphs checks.
    format.mask = random_() & random_() & 0x1FFF;
    return format;
  }
  // One time in four all sides are equal; otherwise each side has a border one time in four. This
  // gives the writer both the shared form and single sides.
  Borders SomeBorders() {
    Borders borders;
    const bool areAlike = !Below(4);
    // With equal borders the first side is still empty and gets new values; the sides after it
    // copy that one.
    for (auto& side : borders.sides)
      if (areAlike || !Below(4))
        side = areAlike && borders.sides[0] ? *borders.sides[0] : tagTAVBORDER{Twips(), Twips(), Color()};
    if (!Below(4)) borders.shade = {1, Color()};
    return borders;
  }
  flt::CFltPara Paragraph() {
    flt::CFltPara format;
    // The low byte of the line spacing is 2 and the next one random: 120 gives 0x7802.
    format.alignment = 1 + Below(3), format.lineSpacing = 2 + (Below(256) << 8),
    format.flag1 = format.flag2 = 1;
    for (int32_t* twips : {&format.lineHeight, &format.width, &format.spaceBefore, &format.spaceAfter,
                           &format.leftIndent, &format.rightIndent, &format.firstIndent})
      *twips = Twips();
    // One to five tabs, each in its own range of 2000 twips, so the positions rise: the third lies
    // between 4000 and 5999.
    for (format.tabCount = 0; format.tabCount < 1 || (format.tabCount < 5 && Below(2)); ++format.tabCount)
      format.tabs[format.tabCount] = {static_cast<int32_t>(format.tabCount * 2000 + Below(2000)),
                                      static_cast<uint8_t>(OneOf(kTabKinds) | OneOf(kTabLeaders))};
    // The alignment is set every time, so a paragraph format is never without attributes.
    format.mask = (random_() & random_() & 0x183FF) | TAVPARA_ALIGNMENT;
    // Stands behind the assignment of the mask, which would wipe out any bit set there before.
    SetBorders(format, SomeBorders());
    flt::FltCheckParaAttr(&format, true);
    return format;
  }

  // Draws all the structures first and then sends one of nine kinds of definition. The structures
  // are locals, so each must be sent before the function returns.
  void Definition() {
    const flt::CFltChar character = Character();
    const flt::CFltPara para = Paragraph();
    const uint32_t kind = Below(9), type = 1 + Below(7), next = Below(3);
    const tagFLTCHARDEF style{.mode = Mode(), .id = Id(), .charFormat = &character};
    // The name of the next style is there exactly when its kind is not 0.
    const tagFLTCHARPARADEF paraStyle{sizeof paraStyle,       Mode(), Id(), &character, &para, next,
                                      next ? Name() : nullptr};
    // Type 1 can have the lowest index option and has no picture; the other types lack that option
    // and have a picture.
    const tagFLTFIELDDEF field{sizeof field,
                               Mode(),
                               Id(),
                               &character,
                               type,
                               Below(0x1000) & (type == 1 ? 0x9F5 : 0x9F4),
                               type == 1 ? nullptr : Name()};
    // Only the second column names a field, as its kind asks for one.
    const FLTHITLISTCOLUMN columns[] = {{.width = Size(), .kind = Below(3)},
                                        {.width = Size(), .kind = FLTHITLIST_FIELD, .field = Name()}};
    switch (Below(9)) {
      case 0:
        return (void)out_(Below(2)   ? TF_DEFINE_PEN
                          : Below(2) ? TF_DEFINE_CHAR_STYLE
                                     : TF_DEFINE_LINK_STYLE,
                          Name(), &style);
      case 1:
        return (void)out_(Below(2) ? TF_DEFINE_LEVEL_STYLE : TF_DEFINE_PARA_STYLE, Name(), &paraStyle);
      case 2:
        return (void)out_(TF_DEFINE_FIELD, Name(), &field);
      case 3:
        // Two levels make up one list, which the end code closes.
        return out_(TF_ADD_LEVEL, Name()), out_(TF_ADD_LEVEL, Name()), (void)out_(TF_END_LIST);
      case 4:
        // Relies on the nine codes for renaming following each other in the order of the kinds, as
        // the codes for removing do.
        return (void)out_(static_cast<TFCODE>(TF_RENAME_LEVEL + kind), Name(), Name());
      case 5:
        return (void)out_(static_cast<TFCODE>(TF_REMOVE_LEVEL + kind), Name());
      case 6:
        // The 2 is the number of elements in columns and must change with it.
        return (void)out_(TF_PROPERTY_HITLIST, columns,
                          flt::HitListWord{2, static_cast<uint16_t>(Mode())}.Pack());
      case 7:
        return (void)out_(TF_PROPERTY_TAV_FONT, Name(),
                          flt::FontWord{static_cast<uint16_t>(Twips()), 1, 3, 2}.Pack());
      default:
        return (void)out_(Below(2) ? TF_DEFAULT_PARTITION : TF_DEFINE_GROUP, Name());
    }
  }

  // Sends one of seven kinds of link, then a text and the end that all of them share. The locator
  // is null half the time and doubles as the title of notes and popups.
  void Link() {
    const char* locator = Below(2) ? Name() : nullptr;
    const FLTJUMPLINK jump{.style = Name(), .destination = Name(), .locator = locator};
    const FLTOBJECTLINK object{.style = Name(),
                               .object = Name(),
                               .className = Below(2) ? Name() : nullptr,
                               .fitsWindow = Below(2),
                               .locator = locator};
    const FLTQUERYLINK query{.style = Name(), .query = Name(), .showsOnlyHits = Below(2), .locator = locator};
    const FLTQUERYNOTE note{.title = locator, .width = Size(), .height = Size(), .query = Name()};
    const FLTPROGRAMLINK program{.style = Name(), .command = Name()};
    const FLTPOPUPLINK popup{.style = Name(),
                             .title = locator,
                             .width = Size(),
                             .height = Size(),
                             .field = Below(2) ? Name() : nullptr};
    switch (Below(7)) {
      case 0:
        out_(TF_JUMP_LINK, &jump, Id());
        break;
      case 1:
        out_(TF_OBJECT_LINK, &object);
        break;
      case 2:
        out_(TF_QUERY_LINK, &query);
        break;
      case 3:
        out_(TF_ENDNOTE_LINK, &note, Name());
        break;
      case 4:
        out_(TF_PROGRAM_LINK, &program);
        break;
      case 5:
        // The content of the popup comes between the link and its visible text, so a code of its
        // own marks where that text starts.
        out_(TF_POPUP_LINK, &popup), Paragraphs(kPopup), out_(TF_START_LINK_TEXT);
        break;
      default:
        out_(static_cast<TFCODE>(OneOf(kNamedLinks)), Name(), Name());
    }
    out_.Text(Name()), out_(TF_END_LINK);
  }

  // Sends one or two rows of one or two cells, fewer than the eight columns that a table has at
  // least.
  void Table(Place place) {
    auto table = flt::NewRecord<tagTAVTABLE>();
    // Eight to 32 columns. A negative width is a percentage in hundredths, as ColumnWidth reads
    // it.
    for (table.columnCount = 0; table.columnCount < 8 || (Below(3) && table.columnCount < 32);)
      table.columnWidths[table.columnCount++] = Below(2) ? Twips() : -Twips();
    table.alignment = Below(3), table.gap = Twips(), table.padding = Twips(), table.spaceBefore = Twips(),
    table.spaceAfter = Twips();
    table.leftIndent = -Twips(), table.rightIndent = Twips(), table.mask = random_() & 0x3F5;
    SetBorders(table, SomeBorders());
    out_(TF_BEGIN_TABLE, &table);
    for (uint32_t rows = 1 + Below(2); rows--;) {
      const uint32_t isHeader = Below(2);
      out_(TF_BEGIN_ROW, nullptr, isHeader);
      for (uint32_t cells = 1 + Below(2); cells--;) {
        tagTAVCELL cell{sizeof cell, static_cast<uint32_t>(random_() & 0x6000A), Twips(), Below(3)};
        cell.flag1 = Below(2), cell.flag2 = Below(2);
        SetBorders(cell, SomeBorders());
        // In a header row the lowest bit is cleared: with isHeader 1 at most 0x01010002 is left.
        out_(TF_BEGIN_CELL, &cell, random_() & 0x01010003 & ~isHeader);
        // Keeps a table from standing directly in a cell. A popup or note inside the cell starts
        // without this limit.
        Paragraphs(place, true);
      }
    }
    out_(TF_END_TABLE);
  }

  // Sends up to seven random pieces and calls itself through tables, links and notes. The depth
  // count ends this: from the fourth level on, no table or link is opened.
  void Paragraphs(Place place, bool isInCell = false) {
    const bool mayNest = ++depth_ < 4;
    for (uint32_t pieces = Below(8); pieces--;) {
      const char* name = Name();
      // The empty format goes out behind the formatted text to end it.
      const flt::CFltChar character = Character(), none;
      const flt::CFltPara para = Paragraph();
      const FLTNOTE note{.title = Below(2) ? name : nullptr,
                         .width = Size(),
                         .height = Size(),
                         .field = Below(2) ? Name() : nullptr};
      tagTAVXPICTURE picture{sizeof picture, Twips(), Twips()};
      const FLTOBJECTNAME object{.className = Name(), .name = name};
      // Records can have all twelve pieces, popups no notes, headers neither marks nor notes. As
      // notes are filled like popups, a note never holds a note directly.
      switch (Below(place == kRecord ? 12 : place == kPopup ? 11 : 10)) {
        case 0:
          out_(static_cast<TFCODE>(OneOf(kBreaks)));
          break;
        case 1:
          out_(TF_PARAFORMAT, &para), out_(TF_END_PARA);
          break;
        case 2:
          // Without attributes there would be nothing to send as a format.
          if (character.mask)
            out_(TF_CHARFORMAT, &character), out_.Text(name), out_(TF_CHARFORMAT, &none), out_(TF_TAB);
          break;
        // The style ends before the field that began inside it, so the two ranges cross instead of
        // nesting.
        case 3:
          out_(TF_CHAR_STYLE, name), out_(TF_FIELD, name), out_(TF_END_CHAR_STYLE, name),
              out_(TF_END_FIELD, name);
          break;
        case 4:
          // The paragraph style changes while the pen is still on.
          out_(TF_PEN, name), out_(TF_PARA_STYLE, Name()), out_(TF_END_PEN, name);
          break;
        case 5:
          SetBorders(picture, SomeBorders()),
              Below(2) ? out_(TF_CLASS_OBJECT, &object, &picture) : out_(TF_OLE_OBJECT, name, &picture);
          break;
        case 6:
          // The text holds a code and a line end; 9 is its length in bytes.
          out_(TF_COMMENT, "a <CM>\r\nb", 9);
          break;
        case 7:
          if (mayNest && !isInCell) Table(place);
          break;
        case 8:
          out_.Text(name);
          break;
        case 9:
          // A header gets only web links; elsewhere any link may come, as long as nesting is
          // allowed.
          if (place == kHeader) {
            out_(TF_WWW_URL_LINK, name, Name()), out_.Text(name), out_(TF_END_LINK);
          } else if (mayNest) {
            Link();
          }
          break;
        case 10:
          out_(place == kPopup ? TF_JUMPDEST : static_cast<TFCODE>(OneOf(kMarks)), name, Id());
          break;
        default:
          out_(TF_NOTE, Below(2) ? &note : nullptr), Paragraphs(kPopup), out_(TF_END_NOTE);
      }
    }
    // Matches the increase at the top. An early return in between would leave the depth too high
    // for the rest of the document.
    --depth_;
  }

  std::mt19937 random_;
  const flt::CodeSink out_;
  // A deque, because adding to its end leaves the strings where they are; in a vector, pointers
  // handed out earlier would dangle.
  std::deque<std::string> names_;
  std::deque<tagTAVID> ids_;
  int depth_ = 0;
};

}  // namespace flat
