/*
 * Checks transliteration, the conversion of code pages, and the case functions. The conversions
 * are compared with fixed examples. The letter functions are compared with the Unicode tables of
 * the C library for all 256 bytes.
 */
#include "platform/code_page.h"

#include <gtest/gtest.h>

#include <cwctype>

namespace platform {
namespace {

using namespace std::string_view_literals;

TEST(CodePage, TransliteratesAndCountsMissingCharacters) {
  size_t missing = 0;
  EXPECT_EQ(ToUtf8(Transliterate(U"“Łódź” ﬁne\u2009‒ Ⅳ ⅻ x₂ ≤ ḿ\u200B □▫☐■☒☑ ╰─ Ж中", &missing)),
            "“Lódz” fine – IV xii x2 <= m ooo•xx +- ??");
  EXPECT_EQ(missing, 2u);
  EXPECT_EQ(Transliterate(U"1⅓ ⅞ 2⅕ ⅙ ① ⑳ ⓑ Ⓩ ❿"), "1 1/3 7/8 2 1/5 1/6 (1) (20) (b) (Z) (10)");
  // An accent without a preceding letter disappears, and so does one whose combination with the
  // letter isn't in Windows-1252, such as c with an acute.
  EXPECT_EQ(ToUtf8(Transliterate(U"\u0301Mu\u0308ller, Franc\u0327ois, cafe\u0301 c\u0301")),
            "Müller, François, café c");
  for (int byte = 0; byte < 256; ++byte) {
    const std::string text(1, static_cast<char>(byte));
    EXPECT_EQ(Transliterate(Decode(ToUtf8(text), kUtf8)), text);
  }
}

TEST(CodePage, ConvertsOtherCodePages) {
  // Each broken sequence yields one U+FFFD. In the UTF-8 case, these are an overlong form, a
  // surrogate and a truncated character; in the first UTF-16 case, a low surrogate without a high
  // one. The suffix `sv` keeps the zero bytes.
  const struct {
    uint32_t codePage;
    std::string_view bytes;
    std::u32string_view text;
  } kCases[] = {{kOem, "\x84\xE1", U"äß"},
                {1251, "\xC6\x98z", U"Ж\uFFFDz"},
                {kMacintosh, "\x8A", U"ä"},
                {1255, "\xE0", U"א"},
                {932, "\x93\xFA!\x93", U"日!\uFFFD"},
                {28592, "\xA3", U"Ł"},
                {7, "\x80", U"€"},
                {kUtf16,
                 "a\0\x3D\xD8\0\xDE\0\xDC"
                 "b\0"sv,
                 U"a😀\uFFFDb"},
                {kUtf16BigEndian, "\0a"sv, U"a"},
                {kUtf8, "\xC3\xA9\xC0\x80\xED\xA0\x80\xE2\x82", U"é\uFFFD\uFFFD\uFFFD"}};
  for (const auto& [codePage, bytes, text] : kCases) EXPECT_TRUE(Decode(bytes, codePage) == text) << codePage;
  EXPECT_TRUE(Decode(std::string(1000, '\xC6'), 1251) == std::u32string(1000, U'Ж'));
  EXPECT_EQ(Encode(U'Ж', 1251), "\xC6");
  EXPECT_EQ(Encode(U'ä', kOem), "\x84");
  EXPECT_EQ(Encode(U'ä', 1251), "");
}

TEST(CodePage, ClassifiesLettersLikeUnicode) {
  const locale_t unicode = newlocale(LC_ALL_MASK, "C.UTF-8", nullptr);
  ASSERT_TRUE(unicode);
  for (int byte = 0; byte < 256; ++byte) {
    const auto c = static_cast<char>(byte);
    const char32_t code = ToUnicode(byte);
    // The byte itself is the replacement, so a counterpart outside Windows-1252 counts as no
    // change. For example, 0xB5 has the capital U+039C and stays 0xB5.
    EXPECT_EQ(static_cast<uint8_t>(ToLower(c)), FromUnicode(towlower_l(code, unicode), byte)) << byte;
    EXPECT_EQ(static_cast<uint8_t>(ToUpper(c)), FromUnicode(towupper_l(code, unicode), byte)) << byte;
    EXPECT_EQ(IsLetter(c), iswalpha_l(code, unicode) && code != U'ˆ') << byte;
  }
  freelocale(unicode);
  EXPECT_TRUE(EqualNoCase("DOM\xC4NE", "dom\xE4ne"));
  EXPECT_LT(CompareNoCase("Z", "\xE4"), 0);
}

}  // namespace
}  // namespace platform
