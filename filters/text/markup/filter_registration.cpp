// Markup: the chain filter that adds fields to dates, times and numbers.
#include "filters/kit/entry_point_macros.h"
#include "filters/text/markup/date_and_number_tagger.h"
#include "filters/text/text.enu.h"

namespace markup {
namespace {

using namespace flt;

// The tagger reads the options by these names, and the defaults are repeated there and in Pages,
// so a change has to be made in all three places. An empty limit, such as IntegerMin, leaves the
// whole range that ReadLimits is given.
constexpr tagFLTREGISTERTOOL kTools[] = {
    {FLTTYPE_CHAIN, "Markup", nullptr, msg::kFieldMarkup, nullptr,
     "{Options:Overlapping=0;Exclusive=0;DateMarkup=1;DateMonthDayYear=1;DateMonthYear=1;DateYear=0;"
     "DateMinYear=1950;"
     "DateMaxYear=2010;TimeMarkup=1;TimeHoursMinutesSeconds=1;TimeHoursMinutes=1;Time24Hour=1;Time12Hour=1;"
     "IntegerMarkup=1;IntegerMin=;IntegerMax=;RealMarkup=1;RealMin=;RealMax=}"}};

// The values count up from 101 to 119, so a control inserted in the middle changes the numbers of
// those after it.
enum Control {
  kOverlapping = 101,
  kExclusive,
  kDates,
  kDays,
  kMonths,
  kYears,
  kFirstYear,
  kLastYear,
  kTimes,
  kSeconds,
  kMinutes,
  k12Hours,
  k24Hours,
  kIntegers,
  kMinInteger,
  kGreatestInteger,
  kReals,
  kMinReal,
  kGreatestReal
};

// The rows with the details of a kind are enabled only while that kind is checked. Nothing is lost
// by this, since Find rejects the values of a kind that is off, whatever its details say.
std::vector<OptionPage> Pages(const tagFLTOPTDATA&) {
  return {
      {.dialog = 1000,
       .help = 2101,
       .rows = {CheckRow(kOverlapping, "Overlapping"), CheckRow(kExclusive, "Exclusive"),
                CheckRow(kDates, "DateMarkup", true),
                CheckRow(kDays, "DateMonthDayYear", true).EnableWhenChecked(kDates),
                CheckRow(kMonths, "DateMonthYear", true).EnableWhenChecked(kDates),
                CheckRow(kYears, "DateYear").EnableWhenChecked(kDates),
                TextRow(kFirstYear, "DateMinYear", "1950").EnableWhenChecked(kDates),
                TextRow(kLastYear, "DateMaxYear", "2010").EnableWhenChecked(kDates),
                CheckRow(kTimes, "TimeMarkup", true),
                CheckRow(kSeconds, "TimeHoursMinutesSeconds", true).EnableWhenChecked(kTimes),
                CheckRow(kMinutes, "TimeHoursMinutes", true).EnableWhenChecked(kTimes),
                CheckRow(k12Hours, "Time12Hour", true).EnableWhenChecked(kTimes),
                CheckRow(k24Hours, "Time24Hour", true).EnableWhenChecked(kTimes),
                CheckRow(kIntegers, "IntegerMarkup", true),
                TextRow(kMinInteger, "IntegerMin").EnableWhenChecked(kIntegers),
                TextRow(kGreatestInteger, "IntegerMax").EnableWhenChecked(kIntegers),
                CheckRow(kReals, "RealMarkup", true), TextRow(kMinReal, "RealMin").EnableWhenChecked(kReals),
                TextRow(kGreatestReal, "RealMax").EnableWhenChecked(kReals)}}};
}

}  // namespace
}  // namespace markup

// Markup is also the name in kTools, and the two have to stay the same.
FLT_LIBRARY(markup::kTools)
FLT_CHAIN(Markup, markup::DateAndNumberTagger)
FLT_PAGES(ChainFlt, Markup, markup::Pages)
