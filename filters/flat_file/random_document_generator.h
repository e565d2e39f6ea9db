// Creates random documents for tests and sends them as filter codes. They contain every kind of code that the
// reader of flat files sends, in exactly the same form.
#pragma once

#include <deque>
#include <random>

#include "filters/flat_file/syntax/keywords.h"
#include "filters/kit/character_and_paragraph_formats.h"
#include "filters/kit/filter.h"

namespace flat {

// Sends a random document made from a seed to a sink of filter codes, which MakeSink ties to a
// writer that must outlive it. SendDocument sends definitions first, then the title, a few
// sections and a named popup, and at last the records. Their contents come from SendParagraphs,
// which calls itself through Table and Link until depth_ stops it. Every choice draws from the one
// engine random_, so an added or removed draw changes all that follows for the same seed. names_
// and ids_ own what the codes point to.
inline flt::CodeSink MakeSink(flt::CToFilter& writer) {
  const auto write = [](void* writer, TFCODE code, const void* data, uintptr_t number) {
    return static_cast<flt::CToFilter*>(writer)->WriteCode({code, data, number});
  };
  return {write, &writer};
}

// Names and identifiers stay valid as long as the generator, but structures such as formats and
// links are local to the method that sends them. A sink that needs those later must copy them
// during the call.
class RandomDocumentGenerator {
 public:
  // Draws within the arguments of one call may run in any order, so another compiler can make
  // another document from the same seed.
  RandomDocumentGenerator(uint32_t seed, flt::CodeSink out) : random_(seed), out_(out) {}

  void SendDocument() {
    for (int i = 0; i < 12; ++i) SendDefinition();
    out_(TF_TITLE, RandomName(), RandomMode());
    SendSection(TF_AUTHOR, TF_END_RESOURCE, [&] { out_.Text(RandomName()), out_(TF_END_LINE); });
    SendSection(TF_FOOTER, TF_END_FOOTER,
                [&] { SendParagraphs(kHeader), out_(TF_GENERATE, nullptr, 1 + RandomBelow(8)); });
    // The popup is complete before the first record begins, and its contents use the same method
    // as those of a record.
    const FLTNOTE popup{.title = RandomName(), .width = Size(), .height = Size()};
    out_(TF_DEFINE_NAMED_POPUP, &popup, RandomMode());
    SendParagraphs(kPopup), out_(TF_END_NAMED_POPUP);
    for (int i = 0; i < 8; ++i) {
      // A heading of its own needs a level. The second draw takes place only if the first one
      // gives a level.
      const bool hasLevel = RandomBelow(2), hasOwnHeading = hasLevel && RandomBelow(2);
      // The heading is announced before the record, begun after it and ended after its paragraphs.
      // The three calls must depend on the same flag to stay matched.
      if (hasOwnHeading) out_(TF_CUSTOM_HEADING, nullptr, FLTHEADING_ANNOUNCE);
      out_(TF_RECORD_NEW, hasLevel ? RandomName() : nullptr, RandomId());
      if (hasOwnHeading) out_(TF_CUSTOM_HEADING, nullptr, FLTHEADING_BEGIN);
      if (hasLevel) out_.Text(RandomName());
      SendParagraphs(kRecord);
      if (hasOwnHeading) out_(TF_CUSTOM_HEADING, nullptr, FLTHEADING_END);
    }
  }

 private:
  enum Container { kRecord, kPopup, kHeader };

  // The limit must not be 0. RandomBelow(2) gives 0 or 1 and serves as the toss of a coin
  // throughout.
  uint32_t RandomBelow(uint32_t limit) { return random_() % limit; }
  // Two of three results lie between 1 and 2000 and the rest between 1 and 20000, so no length is
  // 0.
  int32_t RandomTwips() { return 1 + RandomBelow(RandomBelow(3) ? 2000 : 20000); }
  // Gives 1 to 65535, which fits in 16 bits and is never 0.
  uint32_t Size() { return 1 + RandomBelow(65535); }
  uint32_t RandomColor() { return RandomBelow(1 << 24); }
  uint32_t RandomMode() { return RandomBelow(4); }
  template <size_t kCount>
  uint32_t RandomValue(const WordValue (&table)[kCount]) {
    return table[RandomBelow(kCount)].value;
  }
  const tagTAVID* RandomId() {
    // Half of the calls give no identifier. The last member is either 0 or a random number.
    return RandomBelow(2) ? nullptr
                          : &ids_.emplace_back(
                                tagTAVID{RandomColor(), 0, RandomBelow(2), RandomBelow(2) * RandomColor()});
  }
  const char* RandomName() {
    // Mixes words of the syntax with quotes, separators, brackets and bytes above 127, so that a
    // name breaks the output if it is not quoted properly.
    static const char* const kPieces[] = {"ID", "CH",  "RP",   "FD",   "ZM",   "RH", "LI",
                                          "BD", "oak", " ",    "\"",   ",",    ";",  ":",
                                          "<",  ">",   "\x8A", "\xB5", "\xE4", "12", "</CM>x"};
    std::string& name = names_.emplace_back();
    // Adds at least one piece and stops by chance or from 20 characters on. At 19 characters a
    // last piece of six can still follow, which makes 25 the longest name.
    do name += kPieces[RandomBelow(std::size(kPieces))];
    while (RandomBelow(2) && name.size() < 20);
    return name.c_str();
  }
  // The content is a callable that runs between the two codes, so a section cannot be left open.
  void SendSection(TFCODE begin, TFCODE end, auto content) {
    out_(begin, nullptr, RandomMode()), content(), out_(end);
  }

  flt::CFltChar RandomCharacterFormat() {
    flt::CFltChar format;
    // Each attribute is set to 1, except that underline may also be 2. The mask below decides
    // which of these values count.
    for (const auto& [word, bit, member] : kAttributes)
      format.*member = 1 + (bit == TAVCHAR_UNDERLINE && RandomBelow(2));
    format.setFont(RandomName(), RandomBelow(6),
                   RandomBelow(2)   ? RandomValue(kCharSets)
                   : RandomBelow(2) ? 1
                                    : 238);
    // Gives sizes from 241 to 1240.
    format.fontSize = 241 + RandomBelow(1000);
    format.textColor = RandomColor(), format.backColor = RandomColor(),
    format.offset = RandomBelow(2) ? RandomTwips() : -RandomTwips();
    // Joining two random numbers with AND leaves each of the 13 bits set in about one of four
    // cases, so most formats set just a few attributes. The mask can also be 0.
    format.mask = random_() & random_() & 0x1FFF;
    return format;
  }
  Borders RandomBorders() {
    Borders borders;
    // In one of four cases all sides are the same; otherwise each side has a border with a chance
    // of one in four.
    const bool areAlike = !RandomBelow(4);
    // In the alike case the first side is still empty and draws a border, which the later sides
    // copy.
    for (auto& side : borders.sides)
      if (areAlike || !RandomBelow(4))
        side = areAlike && borders.sides[0] ? *borders.sides[0]
                                            : tagTAVBORDER{RandomTwips(), RandomTwips(), RandomColor()};
    if (!RandomBelow(4)) borders.shade = {1, RandomColor()};
    return borders;
  }
  flt::CFltPara RandomParagraphFormat() {
    flt::CFltPara format;
    // The line spacing holds 2 in its lowest byte and a random amount from 0 to 255 in the byte
    // above.
    format.alignment = 1 + RandomBelow(3), format.lineSpacing = 2 + (RandomBelow(256) << 8),
    format.flag1 = format.flag2 = 1;
    for (int32_t* twips : {&format.lineHeight, &format.width, &format.spaceBefore, &format.spaceAfter,
                           &format.leftIndent, &format.rightIndent, &format.firstIndent})
      *twips = RandomTwips();
    // Makes one to five tabs. Each has its own stretch of 2000, such as 4000 to 5999 for the
    // third, so the positions always rise.
    for (format.tabCount = 0; format.tabCount < 1 || (format.tabCount < 5 && RandomBelow(2));
         ++format.tabCount)
      format.tabs[format.tabCount] = {
          static_cast<int32_t>(format.tabCount * 2000 + RandomBelow(2000)),
          static_cast<uint8_t>(RandomValue(kTabKinds) | RandomValue(kTabLeaders))};
    // Each bit is set in about one of four cases, but the alignment is added to every format.
    format.mask = (random_() & random_() & 0x183FF) | TAVPARA_ALIGNMENT;
    SetBorders(format, RandomBorders());
    flt::FltCheckParaAttr(&format, true);
    return format;
  }

  // Draws the parts for all kinds of definition before it chooses one, so the unused parts also
  // move the random engine on.
  void SendDefinition() {
    const flt::CFltChar character = RandomCharacterFormat();
    const flt::CFltPara para = RandomParagraphFormat();
    // The kind runs from 0 to 8, the field type from 1 to 7 and the next style from 0 to 2, where
    // 0 goes without a name.
    const uint32_t kind = RandomBelow(9), type = 1 + RandomBelow(7), next = RandomBelow(3);
    const tagFLTCHARDEF style{.mode = RandomMode(), .id = RandomId(), .charFormat = &character};
    const tagFLTCHARPARADEF paraStyle{
        sizeof paraStyle, RandomMode(), RandomId(), &character, &para, next, next ? RandomName() : nullptr};
    // Type 1 has no picture and is the one type whose options may include the lowest bit, as the
    // two masks show.
    const tagFLTFIELDDEF field{sizeof field,
                               RandomMode(),
                               RandomId(),
                               &character,
                               type,
                               RandomBelow(0x1000) & (type == 1 ? 0x9F5 : 0x9F4),
                               type == 1 ? nullptr : RandomName()};
    const FLTHITLISTCOLUMN columns[] = {{.width = Size(), .kind = RandomBelow(3)},
                                        {.width = Size(), .kind = FLTHITLIST_FIELD, .field = RandomName()}};
    // The draw gives 0 to 8, so the default case stands for 8.
    switch (RandomBelow(9)) {
      case 0:
        return (void)out_(RandomBelow(2)   ? TF_DEFINE_PEN
                          : RandomBelow(2) ? TF_DEFINE_CHAR_STYLE
                                           : TF_DEFINE_LINK_STYLE,
                          RandomName(), &style);
      case 1:
        return (void)out_(RandomBelow(2) ? TF_DEFINE_LEVEL_STYLE : TF_DEFINE_PARA_STYLE, RandomName(),
                          &paraStyle);
      case 2:
        return (void)out_(TF_DEFINE_FIELD, RandomName(), &field);
      case 3:
        // The end code closes the list, so that the next definition does not become part of it.
        return out_(TF_ADD_LEVEL, RandomName()), out_(TF_ADD_LEVEL, RandomName()), (void)out_(TF_END_LIST);
      case 4:
        // Relies on nine rename codes in a row, and the next case on nine remove codes. Each of
        // them takes a plain name here.
        return (void)out_(static_cast<TFCODE>(TF_RENAME_LEVEL + kind), RandomName(), RandomName());
      case 5:
        return (void)out_(static_cast<TFCODE>(TF_REMOVE_LEVEL + kind), RandomName());
      case 6:
        // The 2 must equal the number of columns in the array above.
        return (void)out_(TF_PROPERTY_HITLIST, columns,
                          flt::HitListSettings{2, static_cast<uint16_t>(RandomMode())}.Pack());
      case 7:
        return (void)out_(TF_PROPERTY_TAV_FONT, RandomName(),
                          flt::FontAttributes{static_cast<uint16_t>(RandomTwips()), 1, 3, 2}.Pack());
      default:
        return (void)out_(RandomBelow(2) ? TF_DEFAULT_PARTITION : TF_DEFINE_GROUP, RandomName());
    }
  }

  // Fills a structure for each kind of link and sends one of them. The link text and TF_END_LINK
  // follow for every kind.
  void Link() {
    // The same string serves as the locator of some links and the title of others, and is missing
    // in half of the cases.
    const char* locator = RandomBelow(2) ? RandomName() : nullptr;
    const FLTJUMPLINK jump{.style = RandomName(), .destination = RandomName(), .locator = locator};
    const FLTOBJECTLINK object{.style = RandomName(),
                               .object = RandomName(),
                               .className = RandomBelow(2) ? RandomName() : nullptr,
                               .fitsWindow = RandomBelow(2),
                               .locator = locator};
    const FLTQUERYLINK query{
        .style = RandomName(), .query = RandomName(), .showsOnlyHits = RandomBelow(2), .locator = locator};
    const FLTQUERYNOTE note{.title = locator, .width = Size(), .height = Size(), .query = RandomName()};
    const FLTPROGRAMLINK program{.style = RandomName(), .command = RandomName()};
    const FLTPOPUPLINK popup{.style = RandomName(),
                             .title = locator,
                             .width = Size(),
                             .height = Size(),
                             .field = RandomBelow(2) ? RandomName() : nullptr};
    switch (RandomBelow(7)) {
      case 0:
        out_(TF_JUMP_LINK, &jump, RandomId());
        break;
      case 1:
        out_(TF_OBJECT_LINK, &object);
        break;
      case 2:
        out_(TF_QUERY_LINK, &query);
        break;
      case 3:
        out_(TF_ENDNOTE_LINK, &note, RandomName());
        break;
      case 4:
        out_(TF_PROGRAM_LINK, &program);
        break;
      case 5:
        // The contents of the popup come between the link and its text, so TF_START_LINK_TEXT has
        // to mark where the text begins.
        out_(TF_POPUP_LINK, &popup), SendParagraphs(kPopup), out_(TF_START_LINK_TEXT);
        break;
      default:
        out_(static_cast<TFCODE>(RandomValue(kNamedLinks)), RandomName(), RandomName());
    }
    out_.Text(RandomName()), out_(TF_END_LINK);
  }

  void Table(Container container) {
    auto table = flt::NewRecord<tagTAVTABLE>();
    // Eight columns are certain, and up to 32 follow by chance. The count goes up inside the
    // index, which is why the loop has no step of its own.
    for (table.columnCount = 0; table.columnCount < 8 || (RandomBelow(3) && table.columnCount < 32);)
      table.columnWidths[table.columnCount++] = RandomBelow(2) ? RandomTwips() : -RandomTwips();
    table.alignment = RandomBelow(3), table.gap = RandomTwips(), table.padding = RandomTwips(),
    table.spaceBefore = RandomTwips(), table.spaceAfter = RandomTwips();
    table.leftIndent = -RandomTwips(), table.rightIndent = RandomTwips(), table.mask = random_() & 0x3F5;
    SetBorders(table, RandomBorders());
    out_(TF_BEGIN_TABLE, &table);
    // One or two rows with one or two cells each, fewer than the columns of the table.
    for (uint32_t rows = 1 + RandomBelow(2); rows--;) {
      const uint32_t isHeader = RandomBelow(2);
      out_(TF_BEGIN_ROW, nullptr, isHeader);
      for (uint32_t cells = 1 + RandomBelow(2); cells--;) {
        tagTAVCELL cell{sizeof cell, static_cast<uint32_t>(random_() & 0x6000A), RandomTwips(),
                        RandomBelow(3)};
        cell.flag1 = RandomBelow(2), cell.flag2 = RandomBelow(2);
        SetBorders(cell, RandomBorders());
        // Clears the lowest bit in a header row, where isHeader is 1; in other rows nothing more
        // is cleared.
        out_(TF_BEGIN_CELL, &cell, random_() & 0x01010003 & ~isHeader);
        // The flag keeps a table from being placed directly in a cell.
        SendParagraphs(container, true);
      }
    }
    out_(TF_END_TABLE);
  }

  void SendParagraphs(Container container, bool isInCell = false) {
    // Tables and links may appear down to the third level. Calls at the fourth level send neither,
    // which ends the recursion.
    const bool mayNest = ++depth_ < 4;
    for (uint32_t pieces = RandomBelow(8); pieces--;) {
      const char* name = RandomName();
      const flt::CFltChar character = RandomCharacterFormat(), none;
      const flt::CFltPara para = RandomParagraphFormat();
      const FLTNOTE note{.title = RandomBelow(2) ? name : nullptr,
                         .width = Size(),
                         .height = Size(),
                         .field = RandomBelow(2) ? RandomName() : nullptr};
      tagTAVXPICTURE picture{sizeof picture, RandomTwips(), RandomTwips()};
      const FLTOBJECTNAME object{.className = RandomName(), .name = name};
      // The limits open the last cases by container: marks occur in records and popups, and notes
      // in records alone.
      switch (RandomBelow(container == kRecord ? 12 : container == kPopup ? 11 : 10)) {
        case 0:
          out_(static_cast<TFCODE>(RandomValue(kBreaks)));
          break;
        case 1:
          out_(TF_PARAFORMAT, &para), out_(TF_END_PARA);
          break;
        case 2:
          // A random mask may be 0, and then nothing is sent. Otherwise the default format ends
          // the formatted text before the tab.
          if (character.mask)
            out_(TF_CHARFORMAT, &character), out_.Text(name), out_(TF_CHARFORMAT, &none), out_(TF_TAB);
          break;
        case 3:
          // The style ends before the field that began inside it, so the two overlap instead of
          // nesting.
          out_(TF_CHAR_STYLE, name), out_(TF_FIELD, name), out_(TF_END_CHAR_STYLE, name),
              out_(TF_END_FIELD, name);
          break;
        case 4:
          out_(TF_PEN, name), out_(TF_PARA_STYLE, RandomName()), out_(TF_END_PEN, name);
          break;
        case 5:
          // The comma binds more loosely than the choice, so the borders are set before either
          // object is sent.
          SetBorders(picture, RandomBorders()),
              RandomBelow(2) ? out_(TF_CLASS_OBJECT, &object, &picture) : out_(TF_OLE_OBJECT, name, &picture);
          break;
        case 6:
          // The length of 9 covers the whole text, with its line break as two characters.
          out_(TF_COMMENT, "a <CM>\r\nb", 9);
          break;
        case 7:
          if (mayNest && !isInCell) Table(container);
          break;
        case 8:
          out_.Text(name);
          break;
        case 9:
          // Headers and footers get web links at any depth, as these hold plain text and cannot
          // nest.
          if (container == kHeader) {
            out_(TF_WWW_URL_LINK, name, RandomName()), out_.Text(name), out_(TF_END_LINK);
          } else if (mayNest) {
            Link();
          }
          break;
        case 10:
          // A popup gets jump destinations only, while a record gets any mark from the table.
          out_(container == kPopup ? TF_JUMPDEST : static_cast<TFCODE>(RandomValue(kMarks)), name,
               RandomId());
          break;
        default:
          // Notes need no test of the depth: they occur in records, and their contents are those
          // of a popup, which has no notes.
          out_(TF_NOTE, RandomBelow(2) ? &note : nullptr), SendParagraphs(kPopup), out_(TF_END_NOTE);
      }
    }
    // Every case ends in a break, so each increase of the depth is undone here.
    --depth_;
  }

  std::mt19937 random_;
  const flt::CodeSink out_;
  // A deque does not move its elements when it grows at the end, so the pointers handed out
  // earlier stay valid. A vector would break them.
  std::deque<std::string> names_;
  std::deque<tagTAVID> ids_;
  int depth_ = 0;
};

}  // namespace flat
