/*
 * Turns markup into a stream of tokens, and tokens into records or stored text. SendMarkup cuts
 * the markup into plain text and commands, and SendCommand sends the token for a command, with
 * Settings reading the "key=value" parts of formats. The sink decides what comes of it: a
 * TokenToRecordConverter builds a record, and the writer in Store produces bytes. ParseStoredText
 * leads from such bytes through a reader into the same converter. Formats and IDs are sent as
 * addresses of local objects, so a receiver must copy what it wants to keep after the call.
 */
#include "controls/document/testing/markup.h"

#include <algorithm>
#include <stdexcept>

#include "common/exception.h"
#include "common/record_text_parser.h"
#include "common/record_text_serializer.h"
#include "controls/document/text/record_to_token_converter.h"
#include "controls/document/text/token_to_record_converter.h"

namespace document {
namespace {

using Words = std::vector<std::string>;

constexpr char kQuoted = '#';

uintptr_t At(const void* data) {
  return reinterpret_cast<uintptr_t>(data);
}

// Two separators in a row give an empty word, but one at the end adds nothing: "a,,b," becomes
// "a", "" and "b". An empty text has no words, so callers that read fixed positions resize the
// result first.
Words Split(std::string_view text, char separator) {
  Words words;
  for (size_t at = 0, end; at < text.size(); at = end + 1) {
    end = std::min(text.find(separator, at), text.size());
    words.emplace_back(text.substr(at, end - at));
  }
  return words;
}

std::string WithBlanks(std::string text) {
  std::ranges::replace(text, '_', ' ');
  return text;
}

// Returns the bytes that were passed to `QuoteBytes`. Other text is returned unchanged.
std::string Unquote(std::string_view text) {
  if (!text.starts_with(kQuoted)) return std::string(text);
  std::string bytes;
  // Two letters from a to p make a byte, the high half first: "eb" is 4 << 4 | 1, or 0x41. A
  // single letter left at the end is ignored.
  for (size_t at = 1; at + 1 < text.size(); at += 2)
    bytes += static_cast<char>((text[at] - 'a') << 4 | (text[at + 1] - 'a'));
  return bytes;
}

// Base 0 accepts decimal and 0x numbers, and reads a leading 0 as octal. The 64-bit step lets
// 0xFFFFFFFF pass, which becomes -1. Text that doesn't begin with a number throws.
int32_t Number(const std::string& text) {
  return text.empty() ? 0 : static_cast<int32_t>(std::stoll(text, nullptr, 0));
}

// Sets the members of a format that are given as "key=value" in the markup.
template <class Format>
class Settings {
 public:
  // Starts from the defaults including their mask, so bits that are set there stay set. Keys that
  // nobody asks for later are ignored without an error.
  Settings(std::string_view text, const Format& defaults) : format(defaults) {
    for (const std::string& word : Split(text, ' '))
      values_.emplace(word.substr(0, word.find('=')), word.substr(word.find('=') + 1));
  }

  // Passes on the values of a key in the order of the text, which a multimap keeps for equal keys.
  // So the last value wins, unless `take` collects them as it does for tabs. With bit 0, a setting
  // is read without appearing in the mask.
  void Each(const char* key, uint32_t bit, const std::function<void(const std::string&)>& take) {
    for (auto [at, end] = values_.equal_range(key); at != end; ++at) take(at->second), format.mask |= bit;
  }
  template <std::integral Value>
  void Take(const char* key, uint32_t bit, Value& member) {
    Each(key, bit, [&](const std::string& value) { member = static_cast<Value>(Number(value)); });
  }
  void Take(const char* key, uint32_t bit, tagTAVBORDER& border) {
    Each(key, bit, [&](const std::string& value) {
      // The markup has the width first, but the structure has the space first: "15:30:0x804000"
      // becomes {30, 15, 0x804000}. Missing parts are 0, so "15" is a border without space.
      Words parts = Split(value, ':');
      parts.resize(3);
      border = {Number(parts[1]), Number(parts[0]), static_cast<uint32_t>(Number(parts[2]))};
    });
  }
  // "box" is taken before the single sides, so a side overrides it wherever it stands in the text:
  // "topborder=30 box=15" gives 30 at the top and 15 elsewhere.
  void TakeFrame(uint32_t left, uint32_t top, uint32_t right, uint32_t bottom, uint32_t shade) {
    for (const char* key : {"box", "leftborder"}) Take(key, left, format.leftBorder);
    for (const char* key : {"box", "topborder"}) Take(key, top, format.topBorder);
    for (const char* key : {"box", "rightborder"}) Take(key, right, format.rightBorder);
    for (const char* key : {"box", "bottomborder"}) Take(key, bottom, format.bottomBorder);
    Each("shade", shade, [&](const std::string& value) {
      format.shade = {1, static_cast<uint32_t>(Number(value))};
    });
  }

  Format format;

 private:
  std::multimap<std::string, std::string> values_;
};

void SendTable(std::string_view text, TokenSink& sink) {
  Settings settings(text, EmptyFormat<tagTAVTABLE>());
  tagTAVTABLE& format = settings.format;
  settings.Each("cols", TAVTABLE_COLUMNS, [&](const std::string& value) {
    for (const std::string& width : Split(value, ','))
      format.columnWidths[format.columnCount++] = Number(width);
  });
  settings.Take("align", TAVTABLE_ALIGNMENT, format.alignment);
  settings.Take("gap", TAVTABLE_GAP, format.gap);
  settings.Take("padding", TAVTABLE_PADDING, format.padding);
  settings.Take("before", TAVTABLE_SPACEBEFORE, format.spaceBefore);
  settings.Take("after", TAVTABLE_SPACEAFTER, format.spaceAfter);
  settings.Take("left", TAVTABLE_LEFTINDENT, format.leftIndent);
  settings.Take("right", TAVTABLE_RIGHTINDENT, format.rightIndent);
  // One key sets both borders, because the structure keeps those of rows and columns apart.
  settings.Take("grid", TAVTABLE_ROWBORDER, format.rowBorder);
  settings.Take("grid", TAVTABLE_COLUMNBORDER, format.columnBorder);
  settings.TakeFrame(TAVTABLE_LEFTBORDER, TAVTABLE_TOPBORDER, TAVTABLE_RIGHTBORDER, TAVTABLE_BOTTOMBORDER,
                     TAVTABLE_SHADE);
  sink.Send(TXR_BEGIN_TABLE);
  if (format.mask) sink.Send(TXR_TABLEFORMAT, At(&format));
}

void SendCell(std::string_view text, TokenSink& sink) {
  Settings settings(text, EmptyFormat<tagTAVCELL>());
  uint32_t columns = 1, rows = 1, header = 0;
  // Spans and header flags belong to the cell token and not to the format. Bit 0 keeps them out of
  // the mask, so they don't cause a format token on their own.
  settings.Take("cols", 0, columns);
  settings.Take("rows", 0, rows);
  settings.Take("header", 0, header);
  settings.Take("height", TAVCELL_HEIGHT, settings.format.height);
  settings.Take("align", TAVCELL_ALIGNMENT, settings.format.alignment);
  settings.Take("together", TAVCELL_FLAG1, settings.format.flag1);
  settings.TakeFrame(TAVCELL_LEFTBORDER, TAVCELL_TOPBORDER, TAVCELL_RIGHTBORDER, TAVCELL_BOTTOMBORDER,
                     TAVCELL_SHADE);
  // Spans are stored as one less, so a plain cell sends 0. For "cols=3 rows=2 header=1", 2 and 1
  // are shifted to their places and the header value stays in the lowest bits.
  sink.Send(TXR_CELL, (columns - 1) << kCellColumnsShift | (rows - 1) << kCellRowsShift | header);
  if (settings.format.mask) sink.Send(TXR_CELLFORMAT, At(&settings.format));
}

void SendLink(uint32_t token, const Link& link, const tagTAVID& style, TokenSink& sink) {
  const tagTAVLINKA record = link.ToApiStruct();
  sink.Send(token, At(&record), IsNone(style) ? 0 : At(&style));
}

// Sends the commands that need no more than an ID, and returns false for other names so that
// SendCommand goes on. Apart from "/table", an ending is the token of its beginning with 0 in
// place of 1 or of an address.
bool SendFixed(const std::string& name, const tagTAVID& id, TokenSink& sink) {
  struct Token {
    uint32_t code;
    uintptr_t a, b;
  };
  // Built anew for each call, because entries contain the address of this call's ID. A static map
  // would keep pointing to the first one.
  const std::map<std::string, Token> tokens = {{"p", {TXR_END_PARA}},
                                               {"t", {TXR_TAB, 1}},
                                               {"n", {TXR_NEW_LINE}},
                                               {"_", {TXR_HARD_SPACE}},
                                               {"c", {TXR_COLBRK}},
                                               {"r", {TXR_ROWBRK}},
                                               {"/table", {TXR_END_TABLE}},
                                               {"/link", {TXR_LINK}},
                                               {"hit", {TXR_SPAN_A, 1}},
                                               {"/hit", {TXR_SPAN_A}},
                                               {"heading", {TXR_CUSTOM_HEADING, 1}},
                                               {"/heading", {TXR_CUSTOM_HEADING}},
                                               {"prox", {TXR_PARA_PROXIMITY}},
                                               {"sentence", {TXR_SENT_PROXIMITY}},
                                               {"pagebreak", {TXR_PAGE_BREAK}},
                                               {"tagged", {TXR_FLAG_B}},
                                               {"reconciled", {TXR_FLAG_C}},
                                               {"record", {TXR_RECORD_BREAK}},
                                               {"field", {TXR_FIELD, 1, At(&id)}},
                                               {"/field", {TXR_FIELD, 0, At(&id)}},
                                               {"highlighter", {TXR_HIGHLIGHTER, 1, At(&id)}},
                                               {"/highlighter", {TXR_HIGHLIGHTER, 0, At(&id)}},
                                               {"style", {TXR_CHAR_STYLE, At(&id)}},
                                               {"/style", {TXR_CHAR_STYLE}},
                                               {"parastyle", {TXR_PARA_STYLE, At(&id)}},
                                               {"dest", {TXR_JUMPDEST, At(&id)}},
                                               {"bookmark", {TXR_BOOKMARK, At(&id)}},
                                               {"level", {TXR_LEVEL_ID, At(&id)}},
                                               {"group", {TXR_GROUP, At(&id), 1}},
                                               {"generate", {TXR_GENERATE, id.serial}}};
  const auto found = tokens.find(name);
  if (found != tokens.end()) sink.Send(found->second.code, found->second.a, found->second.b);
  return found != tokens.end();
}

void SendCommand(std::string_view command, TokenSink& sink, const Names& names) {
  Words words = Split(command, ' ');
  // Missing words become empty, so words[1] to words[3] can be read for any command. Further words
  // are cut off here but remain in `rest`.
  words.resize(4);
  const std::string& name = words[0];
  // In a command without arguments, such as "char", name.size() + 1 is beyond the end and substr
  // would throw, hence the minimum.
  const std::string_view rest = command.substr(std::min(command.size(), name.size() + 1));
  // A name in `names` takes precedence over a number. Other words go through atoi, so a misspelled
  // name becomes ID 0 instead of an error.
  const auto id = [&](const std::string& word) {
    return names.contains(word) ? names.at(word) : tagTAVID{static_cast<uint32_t>(std::atoi(word.c_str()))};
  };
  if (SendFixed(name, id(words[1]), sink)) return;
  if (name == "table") return SendTable(rest, sink);
  if (name == "cell") return SendCell(rest, sink);
  // DATA is a single word here, so data with blanks must come from `QuoteBytes`. Popups and notes
  // take the whole rest instead, and their content may have blanks.
  if (name == "link")
    return SendLink(TXR_LINK, {WithBlanks(words[1]), Unquote(words[2])}, id(words[3]), sink);
  if (name == "popup") return SendLink(TXR_LINK, {"Popup", std::string(4, 0), Unquote(rest)}, {}, sink);
  if (name == "note") return SendLink(TXR_NOTE, {"Popup", std::string(4, 0), Unquote(rest)}, {}, sink);
  if (name == "comment" || name == "script")
    return sink.Send(name == "comment" ? TXR_COMMENT : TXR_SCRIPT, At(rest.data()), rest.size());
  // The format is sent even if it is empty, unlike that of a table or cell, so that a bare {char}
  // can replace the format before it.
  if (name == "char") {
    const tagTAVCHARA format = ParseCharFormat(rest);
    return sink.Send(TXR_CHARFORMAT, At(&format));
  }
  if (name == "para") {
    const tagTAVPARA format = ParseParaFormat(rest);
    return sink.Send(TXR_PARAFORMAT, At(&format));
  }
  if (name != "picture") throw std::invalid_argument("unknown markup " + name);
  const tagTAVID object = id(words[1]);
  const tagTAVXPICTURE picture{sizeof picture, Number(words[2]), Number(words[3])};
  sink.Send(TXR_PICTURE, At(&object), At(&picture));
}

std::string Store(const std::function<void(TokenSink&)>& send) {
  // The writer only knows the base structure. Because Target derives from it, the cast in `write`
  // gets back to `bytes`.
  struct Target : tagTAVWRITE {
    std::string bytes;
  } target;
  target.write = [](tagTAVWRITE* self, const void* bytes, uint32_t count) {
    static_cast<Target*>(self)->bytes.append(static_cast<const char*>(bytes), count);
    return 1;
  };
  common::CWriteSIF writer(&target, nullptr, common::SifMode::kFull);
  TokenSink sink(
      [](void* user, uint32_t token, uintptr_t a, uintptr_t b) {
        static_cast<common::CWriteSIF*>(user)->WriteTxr(token, a, b);
        return 1;
      },
      &writer);
  send(sink);
  // Must come before `bytes` is returned, so that whatever the writer puts out at the end is
  // included.
  writer.Finish();
  return target.bytes;
}

}  // namespace

tagTAVCHARA ParseCharFormat(std::string_view text, const tagTAVCHARA& defaults) {
  Settings settings(text, defaults);
  tagTAVCHARA& format = settings.format;
  settings.Take("bold", TAVCHAR_BOLD, format.bold);
  settings.Take("italic", TAVCHAR_ITALIC, format.italic);
  settings.Take("underline", TAVCHAR_UNDERLINE, format.underline);
  settings.Take("strike", TAVCHAR_STRIKEOUT, format.strikeout);
  settings.Take("hidden", TAVCHAR_HIDDEN, format.hidden);
  settings.Take("outline", TAVCHAR_OUTLINE, format.outline);
  // The character set and the font name share one bit, so giving either marks both as set.
  settings.Take("charset", TAVCHAR_FONT, format.charSet);
  settings.Take("size", TAVCHAR_SIZE, format.fontSize);
  settings.Take("color", TAVCHAR_TEXTCOLOR, format.textColor);
  settings.Take("back", TAVCHAR_BACKCOLOR, format.backColor);
  settings.Take("offset", TAVCHAR_OFFSET, format.offset);
  settings.Each("face", TAVCHAR_FONT, [&](const std::string& face) {
    // Clearing the old name first leaves no letters of a longer default behind. Copying at most
    // the size minus one keeps a zero at the end of a long name.
    std::ranges::fill(format.fontName, 0);
    WithBlanks(face).copy(format.fontName, sizeof format.fontName - 1);
  });
  return format;
}

tagTAVPARA ParseParaFormat(std::string_view text, const tagTAVPARA& defaults) {
  Settings settings(text, defaults);
  tagTAVPARA& format = settings.format;
  settings.Take("align", TAVPARA_ALIGNMENT, format.alignment);
  settings.Take("height", TAVPARA_LINEHEIGHT, format.lineHeight);
  settings.Take("spacing", TAVPARA_LINESPACING, format.lineSpacing);
  settings.Take("width", TAVPARA_WIDTH, format.width);
  settings.Take("before", TAVPARA_SPACEBEFORE, format.spaceBefore);
  settings.Take("together", TAVPARA_FLAG1, format.flag1);
  settings.Take("after", TAVPARA_SPACEAFTER, format.spaceAfter);
  settings.Take("left", TAVPARA_LEFTINDENT, format.leftIndent);
  settings.Take("right", TAVPARA_RIGHTINDENT, format.rightIndent);
  settings.Take("first", TAVPARA_FIRSTINDENT, format.firstIndent);
  settings.Take("next", TAVPARA_FLAG2, format.flag2);
  // Each "tab" adds a stop after those of the defaults, whereas other settings replace the default
  // value. "tab=1440:2" becomes {1440, 2}.
  settings.Each("tab", TAVPARA_TABS, [&](const std::string& value) {
    Words parts = Split(value, ':');
    parts.resize(2);
    format.tabs[format.tabCount++] = {Number(parts[0]), static_cast<uint8_t>(Number(parts[1]))};
  });
  settings.TakeFrame(TAVPARA_LEFTBORDER, TAVPARA_TOPBORDER, TAVPARA_RIGHTBORDER, TAVPARA_BOTTOMBORDER,
                     TAVPARA_SHADE);
  return format;
}

// Sends tokens as it goes: "a{t}b" gives the text "a", the command "t" and the text "b". A command
// ends at the first "}", so its content can't contain one. If a command throws, the tokens before
// it have already been sent.
void SendMarkup(std::string_view markup, TokenSink& sink, const Names& names) {
  while (!markup.empty()) {
    const size_t open = std::min(markup.find('{'), markup.size());
    if (open > 0) sink.Send(TXR_TEXT, At(markup.data()), open);
    if (open == markup.size()) return;
    const size_t close = markup.find('}', open);
    SendCommand(markup.substr(open + 1, close - open - 1), sink, names);
    markup.remove_prefix(close + 1);
  }
}

std::string QuoteBytes(std::string_view bytes) {
  std::string quoted(1, kQuoted);
  for (const char byte : bytes) {
    // The cast keeps bytes from 0x80 on from being negative, which would give characters outside a
    // to p. 0xE6 becomes "og".
    quoted += static_cast<char>('a' + (static_cast<uint8_t>(byte) >> 4));
    quoted += static_cast<char>('a' + (byte & 15));
  }
  return quoted;
}

Record ParseRecord(std::string_view markup, const Names& names) {
  TokenToRecordConverter builder;
  TokenSink sink(TokenToRecordConverter::OnToken, &builder);
  SendMarkup(markup, sink, names);
  // Records after the first {record} are dropped. `value` throws if the converter has no fragment.
  return builder.FinishFragment().value().front();
}

std::string MakeStoredText(std::string_view markup, const Names& names) {
  return Store([&](TokenSink& sink) { SendMarkup(markup, sink, names); });
}

std::string MakeStoredText(const Record& record) {
  return Store([&](TokenSink& sink) { WriteStoredTokens(record, sink); });
}

// The reader passes its tokens directly to the converter. The result is empty if a
// common::CException is thrown on the way or if the converter returns no fragment. Other
// exceptions pass through.
std::optional<Record> ParseStoredText(std::string_view stored) try {
  TokenToRecordConverter builder;
  common::CReadSIF(TokenToRecordConverter::OnToken, &builder,
                   common::Bytes(reinterpret_cast<const uint8_t*>(stored.data()), stored.size()));
  const std::optional<Fragment> fragment = builder.FinishFragment();
  return fragment ? std::optional(fragment->front()) : std::nullopt;
} catch (const common::CException&) {
  return std::nullopt;
}

}  // namespace document
