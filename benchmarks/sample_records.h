// The records that filter_benchmark writes, both through the filter framework and as tokens
#pragma once

#include "sample_texts.h"

namespace replayed {

constexpr char kLevel[] = "Chapter", kParaStyle[] = "Body", kCharStyle[] = "Strong", kField[] = "Name";
constexpr char kObjectFile[] = "object.bin";

struct Record {
  bool isHeading, hasPopup;
  std::string destination;  // the link destination at the beginning of the record's chapter
  std::string text, styled, field, linked;
};

// Returns a record. Records are created when they are first needed, and then kept.
inline const Record& Get(size_t index) {
  constexpr size_t kChapter = 50, kPopupEvery = 10, kWords = 20;
  static std::vector<Record> records;
  static std::mt19937 random(1);
  const auto word = [] { return MakeWord(static_cast<size_t>(std::exp(random() % 10000 / 1000.0))) + " "; };
  while (records.size() <= index) {
    const size_t i = records.size();
    Record& record =
        records.emplace_back(Record{i % kChapter == 0, i % kPopupEvery == 0,
                                    "d" + std::to_string(i / kChapter), "", word(), word(), word()});
    for (size_t n = 0; n < kWords; ++n) record.text += word();
  }
  return records[index];
}

}  // namespace replayed
