/*
 * Tests how language modules find dates, times and numbers in a text, judge the words before a
 * value, and write values by numbered pictures. Most tests go through a table of cases, call a
 * module's function through NL and compare what it writes to its output arguments. One test gives
 * random texts to the parsers instead, and checks only that the results lie within the text.
 */
#include <limits>
#include <random>

#include "language/test_language_module.h"
#include "platform/test_seed.h"

namespace language {
namespace {

// Nothing comes before or after the text. With only one of the flags, "3/4/99" isn't found,
// because it touches an end where more text could follow. A blank at that end is enough to find
// it.
constexpr uint32_t kCompleteText = NL_COMPLETE | NL_FROM_START;

// Impossible parts become 0 without spoiling the match: "13/32/1999" gives only the year, but
// still has length 10. Wildcards give -1. If there is no date, length is 0 and start is the end of
// the text, as 7 for "x3/4/99", or 0 for "3/4/99" without NL_COMPLETE.
TEST(Dates, AreRecognizedInFormatsOfLanguage) {
  const TestLanguageModule english("tavenu4"), german("tavdeu4");
  const struct {
    const TestLanguageModule& module;
    std::string text;
    // NL_YEARS_FROM_2000 puts the border between 49, which is 2049, and 50, which is 1950.
    uint32_t flags;
    int month, day, year;
    uint32_t start, length;
  } cases[] = {
      {english, "3/4/99", kCompleteText, 3, 4, 1999, 0, 6},
      {english, "3/4/49", kCompleteText | NL_YEARS_FROM_2000, 3, 4, 2049, 0, 6},
      {english, "3/4/50", kCompleteText | NL_YEARS_FROM_2000, 3, 4, 1950, 0, 6},
      {english, "March 4, 1999", kCompleteText, 3, 4, 1999, 0, 13},
      {english, "Sept 4, 1999", kCompleteText, 9, 4, 1999, 0, 12},
      {english, "4MAR99", kCompleteText, 3, 4, 1999, 0, 6},
      {english, "on 13/32/1999, or 1999-12-24.", kCompleteText, 0, 0, 1999, 3, 10},
      {english, "see 7 of May, 2001 there", kCompleteText, 5, 7, 2001, 4, 14},
      {english, "x3/4/99", kCompleteText, 0, 0, 0, 7, 0},
      {english, "3/4/99", NL_COMPLETE, 0, 0, 0, 6, 0},
      {english, " 3/4/99", NL_COMPLETE, 3, 4, 1999, 1, 6},
      {english, "3/4/99", NL_FROM_START, 0, 0, 0, 0, 0},
      {english, "3/4/99 ", NL_FROM_START, 3, 4, 1999, 0, 6},
      {english, "\x03", kCompleteText | NL_WILDCARDS, -1, -1, -1, 0, 1},
      {english, "3/\x03/99", kCompleteText | NL_WILDCARDS, 3, -1, 1999, 0, 6},
      {english, "12345 ", kCompleteText, 0, 0, 0, 6, 0},
      {english, "", kCompleteText, 0, 0, 0, 0, 0},
      {german, "4.3.99", kCompleteText, 3, 4, 1999, 0, 6},
      {german, "am 4. M\xE4rz 1999", kCompleteText, 3, 4, 1999, 3, 12},
  };
  for (const auto& c : cases) {
    // Cases without a date expect zeros, so the 9s reveal an argument that ParseDate didn't write.
    int32_t month = 9, day = 9, year = 9;
    uint32_t start = 9, length = 9;
    NL(c.module, ParseDate)(c.text.data(), c.text.size(), c.flags, &month, &day, &year, &start, &length);
    EXPECT_EQ(std::tie(month, day, year), std::tie(c.month, c.day, c.year)) << c.text;
    EXPECT_EQ(std::tie(start, length), std::tie(c.start, c.length)) << c.text;
  }
}

// Hours are returned on a 24-hour clock: "12:30 am" is 0, and "1:30 PM" is 13. The length tells an
// impossible time from none, as it is 5 for "25:00" but 0 for "noon".
TEST(Times, AreRecognizedInFormatsOfLanguage) {
  const TestLanguageModule english("tavenu4");
  const struct {
    const char* text;
    int hour, minute, second;
    uint32_t length;
  } cases[] = {
      {"12:30 am", 0, 30, 0, 8}, {"12:30 pm", 12, 30, 0, 8},    {"1:30 PM", 13, 30, 0, 7},
      {"1:30", 1, 30, 0, 4},     {"23:59:59", 23, 59, 59, 8},   {"25:00", 0, 0, 0, 5},
      {"noon", 0, 0, 0, 0},      {"\x03:30 pm", -1, 30, -1, 7},
  };
  for (const auto& c : cases) {
    int32_t hour = 9, minute = 9, second = 9;
    uint32_t start = 0, length = 0;
    const uint32_t flags = kCompleteText | (c.hour < 0 ? NL_WILDCARDS : 0);
    NL(english, ParseTime)(c.text, strlen(c.text), flags, &hour, &minute, &second, &start, &length);
    EXPECT_EQ(std::tie(hour, minute, second, length), std::tie(c.hour, c.minute, c.second, c.length))
        << c.text;
  }
}

// The two parsers can disagree. 5000000000 doesn't fit in 32 bits, so ParseLong gives NL_NO_LONG
// where ParseDouble succeeds, and for the German "12,50 DM" they give 12 and 12.5.
TEST(Numbers, AreRecognizedInFormatsOfLanguage) {
  const TestLanguageModule english("tavenu4"), german("tavdeu4");
  constexpr double kNone = std::numeric_limits<double>::lowest();
  const struct {
    const TestLanguageModule& module;
    const char* text;
    int32_t whole;
    double decimal;
    // Counts the digits as written, so "12.50" has 2 although the value is 12.5.
    uint32_t decimals;
  } cases[] = {
      {english, "1,234,567", 1234567, 1234567, 0},
      {english, "-5", -5, -5, 0},
      {english, "(1,000)", -1000, -1000, 0},
      {english, "about 12 apples", 12, 12, 0},
      {english, "$1,234.50", NL_NO_LONG, 1234.5, 2},
      {english,
       "\x80"
       "12.50",
       NL_NO_LONG, 12.5, 2},
      {english, ".5", NL_NO_LONG, 0.5, 1},
      {english, "2147483647", 2147483647, 2147483647, 0},
      {english, "-2147483647", -2147483647, -2147483647, 0},
      {english, "5000000000", NL_NO_LONG, 5000000000, 0},
      {english, "Smith, John", NL_NO_LONG, kNone, 0},
      {english, "B52", NL_NO_LONG, kNone, 0},
      {english, "", NL_NO_LONG, kNone, 0},
      {german, "1.234,5", 1234, 1234.5, 1},
      {german, "12,50 DM", 12, 12.5, 2},
      {german, "12,50 \x80", 12, 12.5, 2},
  };
  for (const auto& c : cases) {
    int32_t whole = 0;
    double decimal = 0;
    uint32_t start = 0, length = 0, decimals = 0;
    NL(c.module, ParseLong)(c.text, strlen(c.text), kCompleteText, &whole, &start, &length);
    EXPECT_EQ(whole, c.whole) << c.text;
    // This has to come before ParseDouble, which writes its own length to the same variable.
    EXPECT_EQ(length == 0, c.whole == NL_NO_LONG) << c.text;
    NL(c.module, ParseDouble)(c.text, strlen(c.text), kCompleteText, &decimal, &start, &length, &decimals);
    EXPECT_EQ(decimal, c.decimal) << c.text;
    EXPECT_EQ(decimals, c.decimals) << c.text;
  }
}

// "99,95" fails because its last group has two digits, and "1234,567" because its first has four.
// German swaps the two signs, so "-1.234,5" is a number and "99.95" isn't.
TEST(Numbers, InQueriesHaveGroupsOfThreeDigits) {
  const TestLanguageModule english("tavenu4"), german("tavdeu4");
  const struct {
    const TestLanguageModule& module;
    const char* text;
    double value;  // 0 if the number isn't recognized
  } cases[] = {{english, "1,234,567.891", 1234567.891},
               {english, "99,95", 0},
               {english, "0,125", 0},
               {english, "1234,567", 0},
               {english, "1.234,567", 0},
               {german, "99.95", 0},
               {german, "-1.234,5", -1234.5}};
  for (const auto& c : cases) {
    double value = 0;
    uint32_t start = 0, length = 0, decimals = 0;
    NL(c.module, ParseDouble)
    (c.text, strlen(c.text), kCompleteText | NL_EXACT_GROUPS, &value, &start, &length, &decimals);
    // Without a number, ParseDouble gives the lowest double rather than 0, as kNone in the test
    // above shows, so the length has to decide.
    EXPECT_EQ(length ? value : 0, c.value) << c.text;
  }
}

// "on", "No." or a place with a comma leave the value after them as it is, but "since" makes it a
// limit and "March to" the end of a range. The comma counts: "New York, " is accepted, "New York "
// isn't.
TEST(Values, KeepTheirMeaningAfterCertainWords) {
  const TestLanguageModule english("tavenu4"), british("taveng4"), german("tavdeu4");
  const struct {
    const TestLanguageModule& module;
    std::vector<std::string> allowed, others;
  } cases[] = {{english,
                {"", ", ", "EUR ", "on Sunday, ", "No. ", "Sat., ", "New York, ", "Paris, on ", "of "},
                {"- ", "since ", "March to ", "Since Monday, ", "March, ", "4 July, ", "New York ", "? "}},
               {british, {"\x80 "}, {"under "}},
               {german,
                {"am Sonntag, dem ", "Nr. ", "Frankfurt am Main, den ", "im Jahr ", "vom ", "Berlin, d. ",
                 "aus dem Jahrgang "},
                {"unter ", "um "}}};
  for (const auto& [module, allowed, others] : cases) {
    for (const std::string& text : allowed)
      EXPECT_TRUE(NL(module, CanPrecedeValue)(text.data(), text.size(), 1)) << text;
    for (const std::string& text : others)
      EXPECT_FALSE(NL(module, CanPrecedeValue)(text.data(), text.size(), 1)) << text;
  }
  EXPECT_FALSE(NL(english, CanPrecedeValue)("Paris, ", 7, 0));
}

TEST(Values, AreAlwaysInsideText) {
  const uint32_t seed = platform::GetTestSeed();
  // The same seed gives the same texts and flags, so a failure shows it. Both modules share the
  // generator, and the German texts depend on the English rounds before them.
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  const std::string_view pieces[] = {
      "12", "1999", "3",   "0",  ".",  ",", "/", "-",    "(", ")",
      "$",  " ",    "Mar", "of", "pm", ":", "%", "\x03", "x", "99999999999999999999"};
  for (const char* name : {"tavenu4", "tavdeu4"}) {
    const TestLanguageModule module(name);
    for (int round = 0; round < 20000; ++round) {
      std::string text;
      for (size_t count = random() % 10; count > 0; --count) text += pieces[random() % std::size(pieces)];
      const uint32_t flags = random() % 256;
      const char* begin = text.data();
      const uint32_t size = text.size();
      int32_t a = 0, b = 0, c = 0;
      double value = 0;
      uint32_t start[4], length[4], decimals = 0;
      NL(module, ParseDate)(begin, size, flags, &a, &b, &c, &start[0], &length[0]);
      NL(module, ParseTime)(begin, size, flags, &a, &b, &c, &start[1], &length[1]);
      NL(module, ParseLong)(begin, size, flags, &a, &start[2], &length[2]);
      NL(module, ParseDouble)(begin, size, flags, &value, &start[3], &length[3], &decimals);
      // The index i tells which parser failed, in the order of the calls: 0 for dates, 1 for
      // times, 2 for whole and 3 for decimal numbers.
      for (int i = 0; i < 4; ++i) EXPECT_LE(start[i] + length[i], size) << text << ' ' << flags << ' ' << i;
    }
  }
}

// Finds a picture by its text, because this is how users know it.
template <typename Get>
uint32_t FindPicture(Get getPicture, const std::string& picture) {
  for (uint32_t index = 0; index < 100; ++index) {
    char text[100];
    getPicture(index, text);
    if (text == picture) return index;
  }
  // ADD_FAILURE doesn't stop the test. The caller goes on with picture 0, so further failures of
  // the same case can result from this one.
  ADD_FAILURE() << "no picture " << picture;
  return 0;
}

// Halves are rounded away from zero: -0.125 becomes -$0.13. Rounding can also add a digit and a
// group, as -999999.996 becomes ($1,000,000.00). The percent sign is only appended, without
// multiplying by 100.
TEST(Values, AreFormattedByPicture) {
  const TestLanguageModule english("tavenu4"), german("tavdeu4");
  const struct {
    const TestLanguageModule& module;
    const char* picture;
    double value;
    const char* text;
  } numbers[] = {
      {english, "$,.2", 1234.5, "$1,234.50"},
      {english, "$,.2", -0.125, "-$0.13"},
      {english, "($,.2)", -999999.996, "($1,000,000.00)"},
      {english, ".0", -0.5, "-1"},
      {english, ".0", 99.5, "100"},
      {english, ".", 0.1, "0.1"},
      {english, ".", 2.0 / 3, "0.6666667"},
      {english, ",.", 1234567.25, "1,234,567.25"},
      {english, ".%", 12.5, "12.5%"},
      {english, ".0", 1e300, nullptr},  // the result has 301 digits
      {german, ".,2 DM", -1234.5, "-1.234,50 DM"},
      {german, ",", 0.5, "0,5"},
  };
  for (const auto& c : numbers) {
    const uint32_t picture = FindPicture(
        [&](uint32_t index, char* text) {
          NL(c.module, GetDoublePictureString)
          (index, text, 100, nullptr);
        },
        c.picture);
    char text[400];
    NL(c.module, RenderDouble)(c.value, picture, text, sizeof(text));
    if (c.text) {
      EXPECT_STREQ(text, c.text);
    } else {
      EXPECT_EQ(strlen(text), 301u);
    }
    // Three bytes hold two characters and the NUL. For a text shorter than two characters the
    // expected length is 1, so an empty text fails.
    NL(c.module, RenderDouble)(c.value, picture, text, 3);
    EXPECT_EQ(strlen(text), 2u - (strlen(text) < 2));
  }

  char text[30];
  NL(english, RenderLong)(-1234567, 3, text, sizeof(text));
  EXPECT_STREQ(text, "(1,234,567)");
  // The positive counterpart of INT32_MIN doesn't fit in 32 bits, so negating the value before
  // writing its digits would overflow. Picture 1 is ",".
  NL(english, RenderLong)(INT32_MIN, 1, text, sizeof(text));
  EXPECT_STREQ(text, "-2,147,483,648");

  const struct {
    const char* picture;
    const char* text;
  } dates[] = {{"m/d/yy", "3/4/99"},
               {"mm-dd-yyyy", "03-04-1999"},
               {"Mmm-yy", "Mar-99"},
               {"Mmmm d, yyyy", "March 4, 1999"},
               {"yyyy Mmmm d", "1999 March 4"},
               {"dd.mm.yy", "04.03.99"}};
  for (const auto& c : dates) {
    const uint32_t picture = FindPicture(
        [&](uint32_t index, char* to) {
          NL(english, GetDatePictureString)
          (index, to, 100);
        },
        c.picture);
    NL(english, RenderDate)(3, 4, 1999, picture, text, sizeof(text));
    EXPECT_STREQ(text, c.text);
  }
  // Picture 10 is "Mmmm d, yyyy". Each part out of range has its own substitute: Error for month
  // 13, 0 for day -1 and 0000 for year 10000.
  NL(english, RenderDate)(13, -1, 10000, 10, text, sizeof(text));
  EXPECT_STREQ(text, "Error 0, 0000");

  // Picture 4 is "hh:mm". Hours 0 and 12 are both written as 12, and only am or pm tells them
  // apart.
  for (const auto& [hour, expected] : {std::pair(0, "12:05 am"), {12, "12:05 pm"}, {13, "01:05 pm"}}) {
    NL(english, RenderTime)(hour, 5, 0, 4, text, sizeof(text));
    EXPECT_STREQ(text, expected);
  }
}

// Fields store the number of their picture, so the order must never change.
TEST(Values, PicturesKeepTheirNumbers) {
  // The position of a picture in its string, counted from 0, is its number: "m/yy" is 2. The whole
  // string is compared, so a picture that is added at the end must be added here too.
  const struct {
    const char* module;
    const char* dates;
    const char* times;
    // The first picture is a single space. It couldn't be empty, because an empty text ends the
    // list.
    const char* wholeNumbers;
    const char* decimalNumbers;
  } cases[] = {
      {"tavenu4",
       "m/d/yy|mm/dd/yy|m/yy|m-d-yy|mm-dd-yy|mm-dd-yyyy|Mmm-yy|Mmm d, yy|Mmm d, yyyy|Mmmm d, yy|Mmmm d, yyyy|"
       "dd.mm.yy|d Mmmm, yyyy|yyyy|yy-Mmm|yyyy-mm-dd|yyyy Mmmm d|",
       "h:mm|h:mm:ss|H:mm|H:mm:ss|hh:mm|hh:mm:ss|HH:mm|HH:mm:ss|", " |,|()|(,)|",
       ".|.0|,.|,.0|(.)|(.0)|(,.)|(,.0)|$,.2|($,.2)|.%|.0%|(.)%|(.0)%|"},
      {"tavdeu4",
       "d.m.yy|dd.mm.yy|dd.mm.yyyy|d/m/yy|d-m-yy|dd-mm-yyyy|d. Mmm yyyy|d. Mmmm yyyy|Mmmm yyyy|yyyy-mm-dd|",
       "h:mm|h:mm:ss|H:mm|H:mm:ss|hh:mm|hh:mm:ss|HH:mm|HH:mm:ss|", " |.|()|(.)|",
       ",|,0|.,|.,0|(,)|(,0)|(.,)|(.,0)|.,2 DM|(.,2 DM)|,%|,0%|(,)%|(,0)%|"},
  };
  auto list = [](auto getPicture) {
    std::string all;
    char text[100];
    // The comma operator makes getPicture fill the text before its first character is tested. The
    // last call is for the index after the last picture.
    for (uint32_t index = 0; getPicture(index, text), *text; ++index) all += text + std::string("|");
    return all;
  };
  for (const auto& c : cases) {
    const TestLanguageModule module(c.module);
    int32_t example = 0;
    double decimalExample = 0;
    EXPECT_EQ(list([&](uint32_t i, char* text) { NL(module, GetDatePictureString)(i, text, 100); }), c.dates);
    EXPECT_EQ(list([&](uint32_t i, char* text) { NL(module, GetTimePictureString)(i, text, 100); }), c.times);
    EXPECT_EQ(list([&](uint32_t i, char* text) {
                NL(module, GetLongPictureString)
                (i, text, 100, &example);
              }),
              c.wholeNumbers);
    // That last call, for an index without a picture, leaves NL_NO_LONG here.
    EXPECT_EQ(example, NL_NO_LONG);
    EXPECT_EQ(list([&](uint32_t i, char* text) {
                NL(module, GetDoublePictureString)(i, text, 100, &decimalExample);
              }),
              c.decimalNumbers);
    // Passes no buffer, to get just the example. The fraction .875 is exact in binary, so
    // EXPECT_EQ can compare it.
    NL(module, GetDoublePictureString)(0, nullptr, 0, &decimalExample);
    EXPECT_EQ(decimalExample, -999.875);
  }
}

}  // namespace
}  // namespace language
