// make_help OUTPUT LOCALE FLAT_FILE...: creates a read-only help infobase. LOCALE is the number of its
// language, such as 1031 for German. Any warning or error during the import makes the program fail.
#include <cstdio>
#include <filesystem>
#include <string>
#include <vector>

#include "filters/filter_framework_interface.h"

namespace {

namespace fs = std::filesystem;

// The language of the engine's messages, independent of the language of the infobase.
constexpr uint32_t kEnglish = 1033;

// The constant result lets callers report and fail in one statement. main negates it, which gives
// the exit code 1.
bool ReportError(const char* text) {
  std::fprintf(stderr, "make_help: %s\n", text);
  return false;
}

struct ImportErrors {
  std::string file;  // the file that is being imported
  bool any = false;
};

// Called by the import for each log entry. An entry with a source changes only the file name,
// which is put in front of later messages.
void Log(void* context, const char* text, FLTLOGTYPE type) {
  auto& errors = *static_cast<ImportErrors*>(context);
  if (type == FLTLOG_SOURCE && text) errors.file = text;
  // Relies on the order of the enumeration: everything from FLTLOG_FAILURE to FLTLOG_WARNING
  // counts as an error.
  if (type < FLTLOG_FAILURE || type > FLTLOG_WARNING) return;
  errors.any = true;
  if (text) ReportError((errors.file + ": " + text).c_str());
}

// The list of files must end with a null pointer, as the arguments of main do.
bool Import(tagTAVSESSION* session, tagTAV* infobase, char** files) {
  tagTOOLSESSION* tool = nullptr;
  if (TavFlt_BeginToolSession(session, nullptr, kEnglish, &tool) != 0) return ReportError(TavFlt_GetErrorA());
  bool good = true;
  ImportErrors errors;
  TavFlt_RegisterLogCallBackA(tool, Log, &errors);
  tagFLTSESSION* import = nullptr;
  if (TavFlt_BeginImportSessionA(tool, nullptr, infobase, nullptr, nullptr, &import) == 0) {
    // The call comes before "&& good", so that the remaining files are still imported after a
    // failure and one run reports all errors.
    for (; *files; ++files) good = TavFlt_ImportFileA(import, "BrixaFlatFile", *files) == 0 && good;
    good = TavFlt_CloseOutputFile(import) == 0 && good;
    TavFlt_EndFilterSession(import);
  }
  TavFlt_EndToolSession(tool);
  // If the import session couldn't be started, good is still true, but import is null.
  return good && import && !errors.any;
}

// Returns the name of the language module for a locale.
std::string FindLanguageModule(tagTAVSESSION* session, uint32_t locale) {
  constexpr char kLocalServer[] = "<.//>";
  std::vector<std::string> modules;
  const auto add = [](void* names, const char* name) {
    static_cast<std::vector<std::string>*>(names)->push_back(name);
  };
  Tav_EnumLanguageModulesA(session, kLocalServer, add, &modules);
  for (const std::string& name : modules) {
    char file[TAV_PATH_SIZE];
    uint32_t found = 0, codePage = 0;
    if (Tav_GetLanguageModuleInfoA(session, kLocalServer, name.c_str(), file, &found, &codePage) == 0 &&
        found == locale)
      return name;
  }
  return {};
}

bool Build(tagTAVSESSION* session, const char* output, uint32_t locale, char** files) {
  const std::string language = FindLanguageModule(session, locale);
  if (language.empty()) return ReportError("there is no language module for this locale");
  tagTAVCREATEOPTIONSA options{.size = sizeof options, .flags = TAVCREATE_HEADINGS, .compression = 1};
  // copy() adds no terminating null. The last byte stays zero from the initialization, even if the
  // name is cut off.
  language.copy(options.language, sizeof options.language - 1);
  tagTAV* infobase = nullptr;
  if (Tav_CreateInfobaseA(session, output, &options, &infobase) != 0) return ReportError(Tav_GetErrorA());
  // Commits only after an import without errors. The infobase is closed in either case.
  const bool built = Import(session, infobase, files) &&
                     (Tav_CommitA(infobase, nullptr, nullptr) == 0 || ReportError(Tav_GetErrorA()));
  Tav_CloseInfobase(infobase);
  return built;
}

}  // namespace

int main(int count, char** arguments) {
  tagTAVSESSION* session = nullptr;
  // The program's name, the output, the locale and at least one flat file make four.
  if (count < 4) return !ReportError("OUTPUT LOCALE FLAT_FILE... expected");
  if (Tav_Initialize(kEnglish) != 0 || Tav_CreateSession(&session) != 0) return !ReportError(Tav_GetErrorA());
  const char* output = arguments[1];
  // A missing file is no error here.
  fs::remove(output);
  const bool built = Build(session, output, std::stoul(arguments[2]), arguments + 3);
  Tav_DestroySession(session);
  Tav_Terminate();
  // Leaves no incomplete output behind that a build could take for a finished one.
  if (!built) return fs::remove(output), 1;
  fs::permissions(output, fs::perms::owner_read | fs::perms::group_read | fs::perms::others_read);
  return 0;
}
