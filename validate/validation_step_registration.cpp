// The tools of the validator. They check sources and infobases, and leave out bad links when an infobase is
// built.
#include "filters/flat_file/flat.enu.h"
#include "filters/kit/entry_point_macros.h"
#include "validate/document_scan/bad_link_remover.h"
#include "validate/document_scan/document_checker.h"
#include "validate/link_check/validation_report_generator.h"
#include "validate/validate.enu.h"
#include "validate/validation_steps.h"
#include "validate/validator_option_pages.h"

namespace validate {
namespace {

// Variants of the framework's step "Create" that leave out bad links.
constexpr char kCreates[] = "{:Input=4;Output=1;Type=4}";
// Both entries reuse the framework's step Create and only add a chain filter through their
// options. The names after ChainFlt must be those of the chain entries in aRegisterTools, which
// lead to BadLinkRemover.
constexpr tagFLTREGISTERTOOL aRegisterToolsTavFlt[] = {
    {FLTTYPE_STEP,
     "CreateDropLinks",
     "Create",
     msg::kCreateAndDropLinks,
     {},
     kCreates,
     "{ChainFlt\\DropLinks:}"},
    {FLTTYPE_STEP,
     "CreateDropLinks::DropLinkText",
     "Create",
     msg::kCreateAndDropLinkText,
     {},
     kCreates,
     "{ChainFlt\\DropLinks::DropLinkText:}"},
};

// These steps are all registered on the base ValToVDB, so RunValidation does the work for each of
// them and the options make the difference. Output=5 equals the Input of ValFromVDB, the step that
// completes the report.
constexpr tagFLTREGISTERTOOL OfSources(const char* name, int title, const char* options) {
  return {FLTTYPE_STEP, name, "ValToVDB", title, {}, "{:Input=4;Output=5;Type=1}", options};
}
// Type=8 is the value that RunValidation compares with kValidatesInfobase to recognize an infobase
// as input, so the two must be changed together.
constexpr tagFLTREGISTERTOOL OfInfobase(const char* name, int title, const char* options) {
  return {FLTTYPE_STEP, name, "ValToVDB", title, {}, "{:Input=1;Output=5;Type=8}", options};
}

// The options of steps that check only links whose target must exist: jump, query and end note links, and
// links into other infobases.
#define REQUIRED_LINKS(options)                                                                         \
  "{Options:DoCounts=0;" options                                                                        \
  "[CustomizeRpt]ParaStyles=0;LinkStyles=0;CharStyles=0;Objects=0;InfoResources=0;PopupL=0;ProgramL=0;" \
  "CommandL=0;DataL=0;NamedPopupL=0;WWWL=0;Bookmarks=0;InternalCheck=1;XLinkCheck=1;}"

// REQUIRED_LINKS puts its argument between DoCounts=0 and the section [CustomizeRpt], so the
// argument must end with a semicolon. "RptErrLev=2;" gives
// "{Options:DoCounts=0;RptErrLev=2;[CustomizeRpt]ParaStyles=0;" and so on. General options have to
// stand before the section name, or they would belong to that section. The options given here are
// defaults: the tests override Stop, for example.
constexpr tagFLTREGISTERTOOL aRegisterTools[] = {
    {FLTTYPE_FROM, kFilterName, "", kFilterName, msg::kFlatFiles, "{:convert=1;Hidden=1}"},
    {FLTTYPE_TO, kFilterName, "", kFilterName, msg::kFlatFiles,
     "{:convert=1;Hidden=1}{Options:[FromFlt]NormLevelNULL=1}"},

    OfSources("ValToVDB", msg::kFullValidation, "{Options:Stop=1;TryQueryLinks=0;PreserveCase=1;}"),
    OfSources("ValSynToVDB", msg::kSyntaxValidation, "{Options:SyntaxOnly=1;Stop=1;RptErrLev=3;}"),
    OfSources("ValToVDB::Links", msg::kLinkValidation,
              REQUIRED_LINKS("RptErrLev=2;TryQueryLinks=0;PreserveCase=1;")),
    OfSources("ValToVDB::MinRpt", msg::kShortLinkValidation,
              REQUIRED_LINKS("RptErrLev=1;Stop=0;TryQueryLinks=0;PreserveCase=0;")),

    OfInfobase("ValTavToVDB", msg::kFullValidation, "{Options:TAV=1;Stop=1;PreserveCase=1;}"),
    OfInfobase("ValTavToVDB::Links", msg::kLinkValidation,
               REQUIRED_LINKS("TAV=1;RptErrLev=2;TryQueryLinks=1;PreserveCase=1;")),
    OfInfobase("ValTavToVDB::MinRpt", msg::kShortLinkValidation,
               REQUIRED_LINKS("TAV=1;RptErrLev=1;TryQueryLinks=1;Stop=0;PreserveCase=0;")),
    OfInfobase("ValTavSynToVDB", msg::kSyntaxValidation, "{Options:TAV=1;SyntaxOnly=1;Stop=1;RptErrLev=3;}"),

    OfSources("Val31ToVDB", msg::kFullValidation31,
              "{Options:Rules31=1;Stop=1;TryQueryLinks=0;PreserveCase=1;}"),
    OfSources("Val31ToVDB::Links", msg::kLinkValidation31,
              REQUIRED_LINKS("Rules31=1;RptErrLev=2;TryQueryLinks=0;PreserveCase=1;")),
    OfInfobase("Val31TavToVDB", msg::kFullValidation31, "{Options:TAV=1;Rules31=1;Stop=1;PreserveCase=1;}"),
    OfInfobase("Val31TavToVDB::Links", msg::kLinkValidation31,
               REQUIRED_LINKS("TAV=1;Rules31=1;RptErrLev=2;PreserveCase=1;")),

    {FLTTYPE_STEP, "ValFromVDB", nullptr, msg::kValidateFromDatabase, {}, "{:Input=5;Output=0;Type=65536}"},
    {FLTTYPE_CHAIN, "DropLinks", nullptr, msg::kDropLinks},
    {FLTTYPE_CHAIN,
     "DropLinks::DropLinkText",
     "DropLinks",
     msg::kDropLinkText,
     {},
     "{Options:DropLinkText=1;}"},
};

#undef REQUIRED_LINKS

// The one option of DropLinks, DropLinkText, is set by choosing the variant of that name, so there
// is no page to show.
std::vector<flt::OptionPage> NoPages(const tagFLTOPTDATA&) {
  return {};
}

}  // namespace
}  // namespace validate

// Registers the two tables for different libraries. The variants of Create are entered under the
// path of the framework, because that step is implemented there and not here. The validator's own
// tools are entered under the path that the caller passes.
FLT_EXPORT int32_t BrixaTools_RegisterA(tagTOOLSESSION* tool, void* window, const char* library,
                                        FLTREGISTERPROC enter) {
  using namespace validate;
  return flt::CatchExceptions(tool, [&] {
    enter(tool, window, GetFrameworkPath(tool).c_str(), FLT_VERSION, std::size(aRegisterToolsTavFlt),
          aRegisterToolsTavFlt);
    return enter(tool, window, library, FLT_VERSION, std::size(aRegisterTools), aRegisterTools);
  });
}
FLT_EXPORT int32_t DllRegisterServer() {
  return flt::RegisterOwnLibrary();
}
// On Windows, 1 is S_FALSE, which counts as success although nothing is unregistered.
FLT_EXPORT int32_t DllUnregisterServer() {
  return 1;
}

// The names here must be the base names from the tables. A variant such as ValToVDB::Links needs
// no entry point of its own, because it is registered as ValToVDB with other options. ToCheckLks
// takes part in the first step as the writer, and FrCheckLks in the second as the reader.
FLT_READER(, validate::FrCheckLks)
FLT_WRITER(, validate::ToCheckLks)
FLT_STEP(ValToVDB, validate::RunValidation)
FLT_PAGES(Step, ValToVDB, validate::GetOptionPagesForValidation)
FLT_STEP(ValFromVDB, validate::RunReport)
FLT_CHAIN(DropLinks, validate::BadLinkRemover)
FLT_PAGES(ChainFlt, DropLinks, validate::NoPages)
