#include "engine/reconcile/bookmark_and_highlight_copying.h"

#include <gtest/gtest.h>

#include "engine/reconcile/record_text_rewriter.h"

namespace engine {
namespace {

constexpr std::string_view kContent = "what the popup shows";

// Converts a short notation to record text. "1" to "9" are bookmarks and, after a "!", destinations of links.
// "#12" means the groups 1 and 2. "(x" starts a link to x with the content kContent, and ")" ends it. "[x" is
// a link without characters. "*" starts or ends a highlight, "+" starts or ends bold text, and "=" starts or
// ends the heading text. "^" is a note, "~" is a paragraph style, ">" is a tab, and "/" ends a paragraph.
std::vector<uint8_t> Write(const std::string& notation) {
  RecordTextRewriter copy;
  bool isHighlighted = false, isHeading = false;
  tagTAVCHARA format{sizeof format, TAVCHAR_BOLD};
  const auto at = [](const auto& thing) { return reinterpret_cast<uintptr_t>(&thing); };
  for (size_t i = 0; i < notation.size(); ++i) {
    const char c = notation[i];
    const STAVID highlighter{99}, id{static_cast<uint32_t>((c == '!' ? notation[++i] : c) - '0')};
    if (c == '#') {
      std::vector<STAVID> groups;
      while (isdigit(notation[i + 1])) groups.push_back({static_cast<uint32_t>(notation[++i] - '0')});
      copy.Write(TXR_GROUP, at(groups.front()), groups.size());
    } else if (c == '!' || (c >= '1' && c <= '9')) {
      copy.Write(c == '!' ? TXR_JUMPDEST : TXR_BOOKMARK, at(id));
    } else if (c == '(') {
      tagTAVLINKA link{sizeof link, "Jump", 1, &notation[++i], kContent.size(), kContent.data()};
      copy.SetFormatFromToken(TXR_LINK, at(link), 0);
    } else if (c == '[') {
      const tagTAVLINKA link{sizeof link, "Jump", 1, &notation[++i]};
      copy.Write(TXR_LINK, at(link));
      copy.Write(TXR_LINK);
    } else if (c == ')') {
      copy.SetFormatFromToken(TXR_LINK, 0, 0);
    } else if (c == '*') {
      isHighlighted = !isHighlighted;
      copy.SetFormatFromToken(TXR_HIGHLIGHTER, isHighlighted, at(highlighter));
    } else if (c == '+') {
      format.bold = !format.bold;
      copy.SetFormatFromToken(TXR_CHARFORMAT, at(format), 0);
    } else if (c == '=') {
      isHeading = !isHeading;
      copy.Write(TXR_CUSTOM_HEADING, isHeading);
    } else if (c == '~') {
      copy.Write(TXR_PARA_STYLE, at(id));
    } else if (c == '^') {
      const tagTAVLINKA note{sizeof note, "Popup", 0, nullptr, kContent.size(), kContent.data()};
      copy.Write(TXR_NOTE, at(note));
    } else if (c == '/') {
      copy.WriteWithFormats(TXR_END_PARA);
    } else if (c == '>') {
      copy.WriteWithFormats(TXR_TAB, 1);
    } else {
      copy.WriteWithFormats(TXR_TEXT, at(c), 1);
    }
  }
  return copy.FinishText();
}

TEST(MasterMarks, CopiesMarksToShadowText) {
  const struct {
    std::string old, now, own, expected;
  } cases[] = {
      {"(xlink) text", "(ylink) text", "(xlink) *text*", "(ylink) *text*"},
      {"(xa) (xb) (yc)", "(pa) (qb) (rc)", "*(xa) (zown) (xb) (yc)*", "*(pa) (zown) (qb) (rc)*"},
      {"1ab/cd2", "3ab/!4c5d", "1a7*b/cd*2", "3a7*b/!4c5d*"},
      {"abc1def", "ab2cdef", "abXYc1def", "ab2XYcdef"},
      {"abcdef", "1abcd2ef3", "a new cdef", "1a new cd2ef3"},
      {"(xa) text[y", "(pa) text", "(xa) *text*[y", "(pa) *text*"},
      {"#12text", "#23text", "#128*text*", "#283*text*"},
      {"(xlink) text", "(ylink) words", "(xlink) *text*", ""},  // more than just the marks has changed
      {"(xlink) text", "link text", "(xlink) *text*", ""},
  };
  for (const auto& [old, now, own, expected] : cases) {
    SCOPED_TRACE(own);
    const auto result = ReplaceMasterMarks(Write(own), Write(old), Write(now));
    if (expected.empty()) {
      EXPECT_EQ(result, std::nullopt);
    } else {
      EXPECT_EQ(result, Write(expected));
      EXPECT_EQ(std::ranges::search(*result, kContent).empty(), expected.find('(') == expected.npos);
    }
  }
}

TEST(MasterMarks, CopiesReaderMarksToNewText) {
  const struct {
    std::string old, own, now, expected;
  } cases[] = {
      {"text", "te*xt*", "+text+", "+te*xt+*"},
      {"some/text", "#1some/^3te*xt*", "so+me/te+xt", "#1so+me/^3te+*xt*"},
      {"(xlink) text", "^(xlink) text", "(ylink) +text+", "^(ylink) +text+"},
      {"*text*", "text", "+*text*+", "+text+"},
      {"=~title=", "~=*title=", "=~+title=", "=~+*title="},  // imported, typed and imported again
      {"text", "#1te3xt", "new text", "#1new te3xt"},        // bookmarks and groups don't refer to the words
      {"text", "*text*", "+texts+", ""},
      {"text", "*texts*", "+text+", ""},
      {"text", "^text", "+^text+", ""},  // a paragraph can have only one note
      {"ix.>text/a.x>more", "^*ix.>te*xt/*a.x>mo*re", "x.>text/a.xi>more", "^*x.>te*xt/*a.xi>mo*re"},
      {"Step i:>*te*xt", "Step i:>*te*x*t*", "Step ii:>*te*xt", "Step ii:>*te*x*t*"},
      {"rent>text", "rent>*text*", "fees>text", ""},
      {"i.>text/ii.>more", "i.>text/^ii.>*more*", "i.>text/ii.>most", ""},
      {"i.>a/ii.>b/iii.>c", "^i.>*a/*ii.>b/^iii.>*c*", "i.>a/ii.>new/iii.>b/iv.>c",
       "^i.>*a/*ii.>new/iii.>b/^iv.>*c*"},
      {"a/b", "a/*b*", "a/b/new", "a/*b*/new"},
      {"a/b/c/d", "a/b/1c2/d", "new/a/b/c/new", "new/a/b/1c2/new"},
      {"0000>text", "0000>*text*", "00000>text", ""},  // a year or an amount
      {"a/b", "*a/b*", "a/new/b", ""},
  };
  for (const auto& [old, own, now, expected] : cases) {
    SCOPED_TRACE(own + " and " + now);
    const auto result = CopyReaderMarks(Write(own), Write(old), Write(now));
    EXPECT_EQ(result, expected.empty() ? std::nullopt : std::optional(Write(expected)));
  }
}

TEST(MasterMarks, AddsReaderMarksToTextWithOtherItemNumbers) {
  const struct {
    std::string own, now, expected;
  } cases[] = {
      {"#1^*te*x2t", "#3text", "#31^*te*x2t"},
      {"ix.>*te*xt/^a.x>2more", "x.>text/a.xi>+more+", ""},  // the reader has removed the format
      {"ix.>*te*xt/^a.x>+2mo*re+", "x.>text/a.xi>+more+", "x.>*te*xt/^a.xi>+2mo*re+"},
      {"*ix.>text*", "*x.>text*", ""},  // the reader has changed the number
      {"ix.>*text*", "x.>texts", ""},
      {"ix *text*", "x text", ""},
      {"ix.>text", "x.>^text", ""},
  };
  for (const auto& [own, now, expected] : cases) {
    SCOPED_TRACE(own + " and " + now);
    const auto result = AddReaderMarks(Write(own), Write(now), true);
    EXPECT_EQ(result, expected.empty() ? std::nullopt : std::optional(Write(expected)));
  }
}

// Flat files contain more information about fonts than other sources. They also have the format of a table at
// its beginning instead of its end.
TEST(MasterMarks, IgnoresDifferencesBetweenKindsOfSources) {
  const auto at = [](const auto& thing) { return reinterpret_cast<uintptr_t>(&thing); };
  const auto write = [&](bool isFlat, int32_t gap) {
    const tagTAVTABLE format{.size = sizeof format, .mask = TAVTABLE_GAP, .gap = gap};
    const tagTAVCHARA code{
        .size = sizeof code, .mask = TAVCHAR_FONT, .fontName = "Courier New", .charSet = isFlat};
    RecordTextRewriter copy;
    copy.Write(TXR_BEGIN_TABLE);
    if (isFlat) copy.Write(TXR_TABLEFORMAT, at(format));
    copy.SetFormatFromToken(TXR_CHARFORMAT, at(code), 0);
    copy.WriteWithFormats(TXR_TEXT, at("x"), 1);
    if (!isFlat) copy.Write(TXR_TABLEFORMAT, at(format));
    copy.Write(TXR_END_TABLE);
    return copy.FinishText();
  };
  const std::vector<uint8_t> own = Write("mine");
  EXPECT_EQ(ReplaceMasterMarks(own, write(false, 20), write(true, 20)), own);
  EXPECT_EQ(ReplaceMasterMarks(own, write(false, 20), write(true, 30)), std::nullopt);
}

}  // namespace
}  // namespace engine
