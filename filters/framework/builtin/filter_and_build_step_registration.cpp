// Registers the built-in tools and exports their entry points.
#include "filters/framework/builtin/filters_and_build_steps.h"
#include "filters/framework/strings.enu.h"

namespace framework {
namespace {

// "Type" determines which lists in `atelier` contain a step. "Input" and "Output" are STEPIOTYPE values.
// "convert" marks export filters that can copy a whole infobase. Users who may not see its definitions can't
// use these filters.
constexpr tagFLTREGISTERTOOL kTools[] = {
    {FLTTYPE_STEP, "Create", nullptr, msg::kCreate, nullptr, "{:Type=4;Input=4;Output=1}"},
    {FLTTYPE_STEP, "Convert", nullptr, msg::kConvert, nullptr, "{:Type=2;Input=4;Output=3}"},
    {FLTTYPE_STEP, "Confirm", nullptr, msg::kConfirm, nullptr, "{:Type=32;Input=1;Output=0}"},
    {FLTTYPE_STEP, "Optimize", nullptr, msg::kOptimize, nullptr, "{:Type=16;Input=1;Output=1}"},
    {FLTTYPE_STEP, "Extract", nullptr, msg::kExtract, nullptr, "{:Type=64;Input=1;Output=2}"},
    {FLTTYPE_STEP, "Transform", nullptr, "Transform"},
    {FLTTYPE_FROM, "Infobase", nullptr, msg::kInfobase, "*.TAV", "{Options:RecID=0}"},
    {FLTTYPE_FROM, "InfobaseTerms", nullptr, msg::kInfobaseTerms, "*.TAV"},
    {FLTTYPE_TO, "Infobase", nullptr, msg::kInfobase, "*.TAV", "{:convert=1}"},
    {FLTTYPE_CHAIN, "Remapper", nullptr, msg::kRemapper},
    {FLTTYPE_CHAIN, "FileSplitter", nullptr, msg::kFileSplitter},
    {FLTTYPE_TRANSFORM, "CmdLine", nullptr, msg::kCommandLine},
};

Pages NoPages(const tagFLTOPTDATA&) {
  return {};
}

}  // namespace
}  // namespace framework

FLT_LIBRARY(framework::kTools)
FLT_STEP(Create, framework::Create)
FLT_STEP(Convert, framework::ConvertFiles)
FLT_STEP(Confirm, framework::Confirm)
FLT_STEP(Optimize, framework::Optimize)
FLT_STEP(Extract, framework::ExtractInfobase)
FLT_STEP(Transform, framework::TransformFiles)
FLT_CHAIN(Remapper, framework::Remapper)
FLT_CHAIN(FileSplitter, framework::FileSplitter)
FLT_TRANSFORM(CmdLine, framework::RunCommandLine)

FLT_PAGES(Step, Create, framework::GetOptionPagesForCreateStep)
FLT_PAGES(Step, Convert, framework::NoPages)
FLT_PAGES(Step, Confirm, framework::GetOptionPagesForConfirmStep)
FLT_PAGES(Step, Optimize, framework::GetOptionPagesForOptimizeStep)
FLT_PAGES(Step, Extract, framework::NoPages)
FLT_PAGES(FromFlt, Infobase, framework::GetOptionPagesForInfobaseReader)
FLT_PAGES(ChainFlt, Remapper, framework::GetOptionPagesForRemapper)
FLT_PAGES(ChainFlt, FileSplitter, framework::GetOptionPagesForFileSplitter)
FLT_PAGES(Transform, CmdLine, framework::GetOptionPagesForCommandLine)
