// Adds fields to the dates, times and numbers in a text, so that queries can search for ranges of them.
#pragma once

#include <optional>

#include "common/shared_library_loader.h"
#include "filters/kit/filter.h"

namespace markup {

class DateAndNumberTagger final : public flt::ChainFilter {
 public:
  explicit DateAndNumberTagger(const flt::FilterStartInfo& start);
  ~DateAndNumberTagger() override;

  int32_t WriteCode(const flt::Code& code) override;

 private:
  // If two values begin and end at the same positions, the kind that comes first in this list is used.
  enum Kind { kDate, kTime, kInteger, kReal, kKindCount };
  // If a value isn't accepted, it gets no field. Values within it, such as the numbers in a date, don't get
  // one either.
  struct Value {
    Kind kind;
    size_t start, end;
    bool isAccepted;
    bool canBeNumber = false;  // for a date that isn't accepted: whether it may be a number instead
  };
  struct Limits {
    double min, max;
    bool Contains(double value) const { return value >= min && value <= max; }
  };

  void LoadLanguage();
  void DefineFields();
  void SendWithFields(std::string_view text);
  std::vector<Value> FindValues(std::string_view text) const;
  std::optional<Value> Find(Kind kind, std::string_view text, size_t startOffset) const;
  Value Parse(Kind kind, std::string_view text, uint32_t flags) const;
  bool IsTimeInLimits(std::string_view text) const;

  bool IsOptionOn(const char* option, bool defaultValue = true) const {
    return flt::FltOptGetInt(Options(), option, defaultValue);
  }
  // `defaultMin` and `defaultMax` are used if the options are missing. An option that exists but is empty,
  // because the user has cleared it, doesn't change the limit in `limits`.
  Limits ReadLimits(const char* minOption, const char* maxOption, Limits limits, const char* defaultMin = "",
                    const char* defaultMax = "") const;

  struct Parsers;
  common::CSharedLibrary language_;
  std::unique_ptr<const Parsers> parsers_;  // created when the first code arrives, because the output isn't
                                            // open before
  const bool overlaps_, isOn_[kKindCount];
  const bool takesDays_, takesMonths_, takesYears_, takesSeconds_, takesMinutes_, takes12Hours_,
      takes24Hours_;
  const Limits years_, integers_, reals_;

  std::string pendingText_;
};

}  // namespace markup
