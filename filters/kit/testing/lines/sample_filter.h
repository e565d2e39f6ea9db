// A complete but minimal example of a filter, for text files in which each line is a record. To create a new
// filter, start with a copy of this folder.
#pragma once

#include <algorithm>

#include "filters/kit/filter.h"
#include "filters/kit/strings.enu.h"

namespace lines {

class Reader : public flt::CFromFilter {
 public:
  explicit Reader(const flt::FilterStartInfo& start)
      : CFromFilter(start), skipsEmpty_(flt::FltOptGetInt(start.options, "NoEmptyRecord", 0) != 0) {}

  int32_t Parse(const std::string& path) override {
    const std::optional<std::string> text = flt::ReadFileStart(path);
    if (!text) return TFERR_NOT_FOUND;
    path_ = path;
    line_ = 0;
    // A line feed at the end adds no extra line: for a file with "a" and a line feed, start
    // becomes 2 and the loop ends. An empty file doesn't enter the loop, so the division below
    // can't be by zero.
    for (size_t start = 0, end; start < text->size(); start = end + 1) {
      end = std::min(text->find('\n', start), text->size());
      const std::string_view line = std::string_view(*text).substr(start, end - start);
      // Skipped lines are counted too, so that positions in messages match the file.
      ++line_;
      if (line.ends_with(' ')) FltLogMessage(msg::kAnyWarning, {"A blank at the end"});
      if (line.empty() && skipsEmpty_) continue;
      // start is less than the size, so the percentage is at most 99. In a file of 4 bytes, a line
      // that starts at 2 gives 50.
      WriteRecordNew(nullptr, static_cast<uint32_t>(start * 100 / text->size()));
      SendText(line);
    }
    return 0;
  }

  // `file` points into `path_`, so it is valid until the next `Parse` or the end of the reader.
  int32_t GetPositionInfo(tagFLTPOSINFO* position) override {
    *position = {.kind = FLTPOS_LINE, .file = path_.c_str(), .line = line_, .column = 1};
    return 0;
  }

 private:
  bool skipsEmpty_;
  std::string path_;
  uint32_t line_ = 0;
};

class Writer : public flt::FileWriter {
 public:
  static constexpr uint32_t kMode = FLTMODE_STREAM;
  using FileWriter::FileWriter;

 private:
  int32_t Write(const flt::Code& code) override {
    // A new record ends the line before it. `EndFile` writes nothing while the output is empty, so
    // the first record doesn't cause an empty line.
    if (code.code == TF_RECORD_NEW) return EndFile();
    if (code.code != TF_TEXT) return TavFltWriteCode(code);
    out_ << code.Text();
    return 0;
  }
  int32_t EndFile() override {
    if (out_.GetPosition()) out_ << '\n';
    return 0;
  }
};

}  // namespace lines
