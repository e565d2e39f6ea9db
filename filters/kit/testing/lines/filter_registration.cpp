#include "filters/kit/entry_point_macros.h"
#include "filters/kit/testing/lines/sample_filter.h"
#include "platform/dynamic_library_loading.h"

namespace {

constexpr tagFLTREGISTERTOOL kTools[] = {
    {FLTTYPE_FROM, "Lines", "", "Lines", "*.LIN", "{Options:NoEmptyRecord=0}"},
    {FLTTYPE_FROM, "Lines::Full", "", "Lines that are not empty", nullptr, "{Options:NoEmptyRecord=1}"},
    {FLTTYPE_TO, "Lines", "", "Lines", "*.LIN"},
};

ISMYFILE IsMyFile(const flt::FileCall& call) {
  const std::optional<std::string> start = flt::ReadFileStart(call.file, 512);
  return start && start->find('\0') == std::string::npos ? ISMYFILE_UNDECIDED : ISMYFILE_NO;
}

std::vector<flt::OptionPage> ReaderPages(const tagFLTOPTDATA&) {
  constexpr int kNoEmptyRecords = 100;
  // This filter isn't part of the product, so its dialog is in its own module. The product's own filters add
  // their dialogs to the framework's resources and don't set `module`.
  return {{.module = platform::LoadModule("linesfilter"),
           .dialog = 1,
           .rows = {flt::CheckRow(kNoEmptyRecords, "NoEmptyRecord")}}};
}

}  // namespace

FLT_LIBRARY(kTools)
FLT_READER(, lines::Reader)
FLT_FILE_TEST(FromFlt, , IsMyFile)
FLT_PAGES(FromFlt, , ReaderPages)
FLT_WRITER(, lines::Writer)
