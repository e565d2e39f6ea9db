// TextIO: the filters for plain text and table text.
#include <algorithm>
#include <utility>

#include "filters/kit/entry_point_macros.h"
#include "filters/text/plain/delimited_text.h"
#include "filters/text/plain/text_reader.h"
#include "filters/text/plain/text_writer.h"
#include "filters/text/text.enu.h"

namespace plain {
namespace {

using namespace flt;

constexpr char kWishes[] = "{Options:[FromFlt]NoHiddenText=1}";

// Variants such as Text::UnWrap differ from Text only in the options stored with them. Break=0 is
// FromASCII::kBlank, so that variant joins lines with blanks. TableText stands here twice, as a
// reader and as a chain filter, and both get the comma as delimiter.
constexpr tagFLTREGISTERTOOL kTools[] = {
    {FLTTYPE_FROM, "Text", "", msg::kGenericText, msg::kAllFiles,
     "{:=D}"},  // sort key that puts this filter before its variants in lists
    {FLTTYPE_TO, "Text", "", msg::kGenericText, msg::kTextFiles, kWishes},
    {FLTTYPE_FROM, "Text::Ascii", "", msg::kAsciiText, msg::kAllFiles, "{Options:ASCII=1}"},
    {FLTTYPE_FROM, "Text::UnWrap", "", msg::kUnwrappedText, msg::kAllFiles, "{Options:Break=0}"},
    {FLTTYPE_TO, "Text::Wrap", "", msg::kWrappedText, msg::kTextFiles, "{Options:HardWrap=80;TabSize=4}",
     kWishes},
    {FLTTYPE_FROM, "TableText", nullptr, msg::kTableText, msg::kAllFiles, "{Options:Delimiter=,}"},
    {FLTTYPE_CHAIN, "TableText", nullptr, msg::kTableText, nullptr, "{Options:Delimiter=,}"},
};

// Registers the filter names of version 3.1, which older projects still use.
void WriteOlderNames(tagTOOLSESSION* tool) {
  const uikit::Key key = tool->tools.GetSubkey("RemapV31FromFlt\\FRASCII.DLL");
  // The second name is written only if the first one succeeded. If either write fails, the
  // registration ends with TFERR_GENERAL.
  if (!key.Write("", "Text::UnWrap") || !key.Write("FRASCGEN.INI", "Text")) Fail(TFERR_GENERAL);
}

// Only ever says "no" or "undecided", because plain text has no mark by which it could be
// recognized. A file whose start can't be read counts as empty here and stays undecided.
ISMYFILE IsText(const FileCall& call) {
  const size_t zero = ReadFileStart(call.file, 8191).value_or("").find('\0');
  if (zero == std::string::npos) return ISMYFILE_UNDECIDED;
  int error = 0;
  const uikit::StreamPtr stream = OpenInputStream(call.tool, call.file, &error);
  // Zeros are accepted only behind the text. For "a" and padding, the first zero is at 1 and the
  // text size is 1, so the file stays undecided. For "a\0b" the size is 3, so the answer is no.
  return stream && zero >= MeasureTextAndRewind(*stream) ? ISMYFILE_UNDECIDED : ISMYFILE_NO;
}

// Names without a number continue from the one before, so kBlankBreak is 10053 and kDelimiter
// 10067. A name inserted in the middle would shift those after it.
enum Control {
  kJoinsDelimiters = 10007,
  kRecordBreak = 10052,
  kBlankBreak,
  kParagraphBreak,
  kLineBreak,
  kStrip,
  kNoBreak,
  kWidth = 10060,
  kWindows = 10063,
  kMac,
  kUnix,
  kTabSize,
  kDelimiter
};

std::vector<OptionPage> ReaderPages(const tagFLTOPTDATA&) {
  // The stored values are the numbers of FromASCII::Break, from kBlank as 0 to kNothing as 4, so
  // both lists must change together.
  return {{.dialog = 123,
           .help = 1509,
           .rows = {RadioRow("Break", "1",
                             {{kBlankBreak, "0"},
                              {kRecordBreak, "1"},
                              {kParagraphBreak, "2"},
                              {kLineBreak, "3"},
                              {kNoBreak, "4"}}),
                    CheckRow(kStrip, "Strip Blank Lines")}}};
}

// Three radio buttons represent the two options "CR" and "LF".
class LineEnds final : public PageProcedure {
 public:
  explicit LineEnds(const tagFLTOPTDATA& data) : data_(data) {}
  void OnOpen(PageControls& page) override {
    // CR=0 is tested first, so it selects Unix whatever LF says. Without stored options both count
    // as 1, which gives Windows.
    shown_ = !FltOptGetInt(data_.reader, "CR", 1)  ? kUnix
             : FltOptGetInt(data_.reader, "LF", 1) ? kWindows
                                                   : kMac;
    page.SetChecked(shown_, true);
  }
  void OnApply(PageControls& page) override {
    // Nothing is written if the choice is unchanged, so options that were absent stay absent.
    if (page.IsChecked(shown_)) return;
    data_.writer->BeginSection("", false);
    // Unix stores CR=0 and LF=1, Mac stores CR=1 and LF=0, and Windows stores 1 for both.
    data_.writer->WriteInt("CR", !page.IsChecked(kUnix));
    data_.writer->WriteInt("LF", !page.IsChecked(kMac));
    shown_ = page.IsChecked(kUnix) ? kUnix : page.IsChecked(kMac) ? kMac : kWindows;
  }

 private:
  const tagFLTOPTDATA& data_;
  int shown_ = kWindows;
};

std::vector<OptionPage> WriterPages(const tagFLTOPTDATA& data) {
  // A missing HardWrap gives -1 and selects the page without number fields. HardWrap=0 keeps these
  // fields, but has its own help topic.
  const int32_t width = FltOptGetInt(data.reader, "HardWrap", -1);
  OptionPage page{.dialog = width < 0 ? 125u : 124u,
                  .help = width == 0 ? 1511 : 1510,
                  .procedure = std::make_shared<LineEnds>(data)};
  if (width >= 0)
    page.rows = {NumberRow(kWidth, "HardWrap", 0, 0, 32767), NumberRow(kTabSize, "TabSize", 5, 0, 255)};
  return {page};
}

// Converts the delimiter between the text field and the stored option, in which "s" stands for a blank.
class BlanksInDelimiter final : public PageProcedure {
 public:
  explicit BlanksInDelimiter(const tagFLTOPTDATA& data) : data_(data) {}
  void OnOpen(PageControls& page) override {
    shown_ = FltOptGetStr(data_.reader, "Delimiter");
    std::ranges::replace(shown_, 's', ' ');
    page.SetText(kDelimiter, shown_);
  }
  void OnApply(PageControls& page) override {
    std::string text = page.GetText(kDelimiter);
    // The new text is stored in `shown_` before the comparison with the old one, so a second call
    // without an edit writes nothing. Both texts still contain blanks here, therefore the
    // conversion to "s" comes afterward.
    if (std::exchange(shown_, text) == text) return;
    std::ranges::replace(text, ' ', 's');
    data_.writer->BeginSection("", false);
    data_.writer->WriteEntry("Delimiter", text);
  }

 private:
  const tagFLTOPTDATA& data_;
  std::string shown_;
};

// Serves both the reader and the chain filter, which take their delimiter from the same options.
std::vector<OptionPage> TablePages(const tagFLTOPTDATA& data) {
  return {{.dialog = 126,
           .title = data.displayName,
           .help = 1508,
           .rows = {CheckRow(kJoinsDelimiters, "MultiAsOne")},
           .procedure = std::make_shared<BlanksInDelimiter>(data)}};
}

}  // namespace
}  // namespace plain

FLT_LIBRARY_WITH_KEYS(plain::kTools, plain::WriteOlderNames)
FLT_READER(, plain::FromASCII)
FLT_WRITER(, plain::ToASCII)
FLT_READER(TableText, plain::FromTableText)
FLT_CHAIN(TableText, plain::TableTextChain)
FLT_FILE_TEST(FromFlt, , plain::IsText)
FLT_FILE_TEST(FromFlt, TableText, plain::IsText)
FLT_PAGES(FromFlt, , plain::ReaderPages)
FLT_PAGES(ToFlt, , plain::WriterPages)
FLT_PAGES(FromFlt, TableText, plain::TablePages)
FLT_PAGES(ChainFlt, TableText, plain::TablePages)
