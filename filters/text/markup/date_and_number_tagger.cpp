/*
 * Holds text back until another code arrives or the run grows long, finds the values in it with
 * the parsers of a language module, and sends it on with field codes around the accepted ones.
 * WriteCode loads the parsers and defines the fields at the first code other than TF_NONE.
 * SendWithFields turns the values from FindValues into sorted marks. FindValues moves one
 * candidate per kind through the text with the help of Find, which calls Parse until a value is
 * worth returning.
 */
#include "filters/text/markup/date_and_number_tagger.h"

#include <algorithm>
#include <cfloat>
#include <charconv>
#include <utility>

#include "filters/kit/character_and_paragraph_formats.h"
#include "language/language_module_interface.h"
#include "manager/tav.h"
#include "platform/code_page.h"

namespace markup {
namespace {

// A run ends after the first blank at or beyond this offset, so it can be longer than this.
constexpr size_t kMaxRun = 64 << 10;
// Indexed by Kind, as isOn_ is, so the three must keep the same order.
constexpr struct {
  const char* name;
  uint32_t type, color;
} kFields[] = {{"Date", 4, 0x0000FF}, {"Time", 5, 0x00FF00}, {"Integer", 2, 0xFF0000}, {"Real", 3, 0xFF00FF}};

}  // namespace

#define BIND(name) NL_##name##_Func* name = module.FindProcedure<NL_##name##_Func>("NL_" #name)
// Each BIND looks up its function while the member is initialised, so module must stay the first
// member.
struct DateAndNumberTagger::Parsers {
  const common::CSharedLibrary& module;
  BIND(Init);
  BIND(Terminate);
  BIND(ParseDate);
  BIND(ParseTime);
  BIND(ParseLong);
  BIND(ParseDouble);
};
#undef BIND

DateAndNumberTagger::DateAndNumberTagger(const flt::FilterStartInfo& start)
    : ChainFilter(start),
      overlaps_(IsOptionOn("Overlapping", false)),
      isOn_{IsOptionOn("DateMarkup"), IsOptionOn("TimeMarkup"), IsOptionOn("IntegerMarkup"),
            IsOptionOn("RealMarkup")},
      takesDays_(IsOptionOn("DateMonthDayYear")),
      takesMonths_(IsOptionOn("DateMonthYear")),
      takesYears_(IsOptionOn("DateYear", false)),
      takesSeconds_(IsOptionOn("TimeHoursMinutesSeconds")),
      takesMinutes_(IsOptionOn("TimeHoursMinutes")),
      takes12Hours_(IsOptionOn("Time12Hour")),
      takes24Hours_(IsOptionOn("Time24Hour")),
      years_(ReadLimits("DateMinYear", "DateMaxYear", {INT32_MIN, INT32_MAX}, "1950", "2010")),
      integers_(ReadLimits("IntegerMin", "IntegerMax", {INT32_MIN, INT32_MAX})),
      reals_(ReadLimits("RealMin", "RealMax", {-DBL_MAX, DBL_MAX})) {}

DateAndNumberTagger::~DateAndNumberTagger() {
  if (parsers_) parsers_->Terminate();
}

// Loads the language module with which the output will interpret the values in the fields. If the output
// isn't an infobase, loads American English.
void DateAndNumberTagger::LoadLanguage() {
  char file[TAV_NAME_SIZE] = "tavenu4";
  tagTAV* infobase = nullptr;
  if (next_(TF_GET_BUILD_TO_TAV, &infobase) == 0 && infobase)
    Tav_GetLocaleA(infobase, file, nullptr, nullptr);
  language_ = common::CSharedLibrary(file);
  std::unique_ptr<Parsers> parsers(new Parsers{language_});
  char error[512] = "";
  if (parsers->Init(error, sizeof error, 0) != 0) flt::Fail(FailWithReason(TFERR_GENERAL, error));
  parsers_ = std::move(parsers);
}

DateAndNumberTagger::Limits DateAndNumberTagger::ReadLimits(const char* minOption, const char* maxOption,
                                                            Limits limits, const char* defaultMin,
                                                            const char* defaultMax) const {
  const auto read = [this](const char* option, const char* defaultText, double* limit) {
    const std::string text = flt::FltOptGetStr(Options(), option, defaultText);
    // from_chars accepts neither leading blanks nor a plus sign, so they are skipped: " +10" is
    // read as 10. For an empty text, find_first_not_of returns npos, which min turns into the
    // size; from_chars then fails and leaves the limit alone.
    std::from_chars(text.data() + std::min(text.find_first_not_of(" +"), text.size()),
                    text.data() + text.size(), *limit);
  };
  read(minOption, defaultMin, &limits.min);
  read(maxOption, defaultMax, &limits.max);
  return limits;
}

int32_t DateAndNumberTagger::WriteCode(const flt::Code& code) {
  if (code.code != TF_NONE && !parsers_) {
    LoadLanguage();
    DefineFields();
  }
  if (code.code != TF_TEXT || !code.data) {
    // Any other code ends the pending run, so no value extends across it. While the parsers aren't
    // loaded yet, the run is empty, and Find doesn't call them for an empty text.
    SendWithFields(std::exchange(pendingText_, {}));
    return next_(code);
  }
  // The pending text has no blank between kMaxRun and its old end, so the search can skip that
  // part. The cuts depend only on the characters, not on how they were split among codes.
  size_t from = std::max(pendingText_.size(), kMaxRun), start = 0;
  pendingText_ += code.Text();
  for (size_t blank; (blank = pendingText_.find(' ', from)) != pendingText_.npos; from = start + kMaxRun) {
    SendWithFields(std::string_view(pendingText_).substr(start, blank + 1 - start));
    start = blank + 1;
  }
  pendingText_.erase(0, start);
  return 0;
}

void DateAndNumberTagger::DefineFields() {
  constexpr uint32_t kOnlyInField = 1, kOutsideToo = 5;
  for (int kind = 0; kind < kKindCount; ++kind) {
    if (!isOn_[kind]) continue;
    flt::CFltChar format;
    format.setFgColorRaw(kFields[kind].color);
    const tagFLTFIELDDEF definition{
        .charFormat = &format,
        .type = kFields[kind].type,
        .indexOptions = IsOptionOn("Exclusive", false) ? kOnlyInField : kOutsideToo,
        .picture = ""};
    flt::Check(next_(TF_DEFINE_FIELD, kFields[kind].name, &definition));
  }
}

void DateAndNumberTagger::SendWithFields(std::string_view text) {
  struct Mark {
    size_t at;
    bool begins;
    Kind kind;
  };
  std::vector<Mark> marks;
  for (const Value& value : FindValues(text))
    marks.insert(marks.end(), {{value.start, true, value.kind}, {value.end, false, value.kind}});
  // At the same position, ends come before beginnings, so that a field closes before the next one
  // opens. Among equals the later kind goes first: a number that is both opens Real, then Integer.
  std::ranges::sort(marks, {}, [](const Mark& mark) { return std::tuple(mark.at, mark.begins, -mark.kind); });

  size_t passed = 0;
  bool isOpen[kKindCount] = {};
  for (const auto& [at, begins, kind] : marks) {
    flt::Check(next_.Text(text.substr(passed, at - passed)));
    passed = at;
    // The output may reject a field without this being an error; its end is then left out too. One
    // flag per kind is enough, as two values of the same kind don't overlap.
    if (begins || isOpen[kind])
      isOpen[kind] = flt::Check(next_(begins ? TF_FIELD : TF_END_FIELD, kFields[kind].name)) == 0 && begins;
  }
  flt::Check(next_.Text(text.substr(passed)));
}

// Returns the dates, times and numbers that are accepted and therefore get a field.
std::vector<DateAndNumberTagger::Value> DateAndNumberTagger::FindValues(std::string_view text) const {
  std::vector<Value> values, next;
  for (const Kind kind : {kDate, kTime, kInteger, kReal})
    if (const std::optional<Value> value = Find(kind, text, 0)) next.push_back(*value);
  while (!next.empty()) {
    // The earliest value wins, then the longest, then the first kind. The complement makes a
    // greater end compare as smaller.
    const Value first = std::ranges::min(
        next, {}, [](const Value& value) { return std::tuple(value.start, ~value.end, value.kind); });
    if (first.isAccepted) values.push_back(first);
    std::vector<Value> later;
    for (const Value& value : next) {
      // The kind of `first` always moves past it, which is why the loop ends. Without overlaps,
      // other kinds that begin before its end move too, even if it was rejected.
      const bool isHidden = value.kind == first.kind || (!overlaps_ && value.start < first.end);
      if (const std::optional<Value> found = isHidden ? Find(value.kind, text, first.end) : value)
        later.push_back(*found);
    }
    next = std::move(later);
  }
  return values;
}

std::optional<DateAndNumberTagger::Value> DateAndNumberTagger::Find(Kind kind, std::string_view text,
                                                                    size_t startOffset) const {
  while (startOffset < text.size()) {
    const bool mayBegin =
        startOffset == 0 || std::string_view(" ([{").find(text[startOffset - 1]) != text.npos;
    Value value = Parse(kind, text.substr(startOffset), NL_COMPLETE | (mayBegin ? NL_FROM_START : 0));
    if (value.start == value.end) break;
    value.start += startOffset;
    value.end += startOffset;
    value.isAccepted &= isOn_[kind];
    // A rejected value is returned so that it hides the numbers within it. A rejected date that
    // may be a number is passed over instead, so "1999" can still become an integer when lone
    // years are off.
    if (value.isAccepted || !value.canBeNumber) return value;
    startOffset = value.end;
  }
  return std::nullopt;
}

DateAndNumberTagger::Value DateAndNumberTagger::Parse(Kind kind, std::string_view text,
                                                      uint32_t flags) const {
  const auto size = static_cast<uint32_t>(text.size());
  uint32_t start = 0, length = 0;
  Value value{kind};
  if (kind == kDate) {
    int32_t month = 0, day = 0, year = 0;
    parsers_->ParseDate(text.data(), size, flags, &month, &day, &year, &start, &length);
    const bool isLoneYear = year && !month && !day;
    // In German, "5.000" is a number, but it could also be a month and a year.
    const auto isNumber = [&] {
      return Parse(kInteger, text.substr(start, length), NL_COMPLETE | NL_FROM_START).end == length;
    };
    // "5.000" would be month 5 and year 0, and all of it is a number. "12.2020" has a year above
    // 999, so it remains a date even if it is rejected.
    value.canBeNumber = isLoneYear || (month && !day && year < 1000 && isNumber());
    value.isAccepted =
        year && years_.Contains(year) && (month ? (day ? takesDays_ : takesMonths_) : !day && takesYears_);
  } else if (kind == kTime) {
    int32_t hour, minute, second;
    parsers_->ParseTime(text.data(), size, flags, &hour, &minute, &second, &start, &length);
    value.isAccepted = length && IsTimeInLimits(text.substr(start, length));
  } else if (kind == kInteger) {
    int32_t number = NL_NO_LONG;
    parsers_->ParseLong(text.data(), size, flags, &number, &start, &length);
    value.isAccepted = number != NL_NO_LONG && integers_.Contains(number);
  } else {
    double number = 0;
    uint32_t decimals;
    parsers_->ParseDouble(text.data(), size, flags, &number, &start, &length, &decimals);
    // If no number is found, 0 may still be accepted here, but Find stops at the empty extent.
    value.isAccepted = reals_.Contains(number);
  }
  value.start = start;
  value.end = start + length;
  return value;
}

// Counts groups of digits: "10:30:00" has three and needs takesSeconds_, "9:15 pm" has two and
// needs takesMinutes_. The m in "pm" makes it a 12-hour time.
bool DateAndNumberTagger::IsTimeInLimits(std::string_view text) const {
  int numbers = 0;
  for (size_t i = 0; i < text.size(); ++i)
    numbers += platform::IsDigit(text[i]) && (i == 0 || !platform::IsDigit(text[i - 1]));
  const bool has12Hours = text.find_first_of("mM") != text.npos;
  return (numbers > 2 ? takesSeconds_ : takesMinutes_) && (has12Hours ? takes12Hours_ : takes24Hours_);
}

}  // namespace markup
