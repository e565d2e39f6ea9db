// RtfIO: the tools for the Rich Text Format.
#include "filters/kit/entry_points.h"
#include "filters/rtf/writing/writer.h"

namespace rtf {
namespace {

constexpr char kWishes[] = "{Options:[FromFlt]NormLevelNULL=1}";
constexpr char kWriterOptions[] = "{Options:TransCellStyles=0}";

// One writer under three names. Each stands twice, and its key gets both sets of options.
constexpr tagFLTREGISTERTOOL kTools[] = {
    {FLTTYPE_TO, "RTF", "", 571, 585, kWishes},
    {FLTTYPE_TO, "WORDRTF", "", 636, 585, kWishes},
    {FLTTYPE_TO, "WPRTF", "", 634, 585, kWishes},
    {FLTTYPE_TO, "RTF", "", 571, 585, kWriterOptions},
    {FLTTYPE_TO, "WORDRTF", "", 636, 585, kWriterOptions},
    {FLTTYPE_TO, "WPRTF", "", 634, 585, kWriterOptions},
};

}  // namespace
}  // namespace rtf

FLT_LIBRARY(rtf::kTools)
FLT_WRITER(, rtf::ToRTF)
