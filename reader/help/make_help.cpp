// make_help OUTPUT LANGUAGE FLAT_FILE...: creates a read-only help infobase. LANGUAGE is the language module
// that determines word boundaries. Any warning or error during the import makes the program fail.
#include <cstdio>
#include <filesystem>
#include <string>

#include "filters/tavflt.h"

namespace {

namespace fs = std::filesystem;

constexpr uint32_t kEnglish = 1033;

bool ReportError(const char* text) {
  std::fprintf(stderr, "make_help: %s\n", text);
  return false;
}

struct ImportErrors {
  std::string file;  // the file that is currently imported
  bool any = false;
};

void Log(void* context, const char* text, FLTLOGTYPE type) {
  auto& errors = *static_cast<ImportErrors*>(context);
  if (type == FLTLOG_SOURCE && text) errors.file = text;
  if (type < FLTLOG_FAILURE || type > FLTLOG_WARNING) return;
  errors.any = true;
  if (text) ReportError((errors.file + ": " + text).c_str());
}

bool Import(tagTAVSESSION* session, tagTAV* infobase, char** files) {
  tagTOOLSESSION* tool = nullptr;
  if (TavFlt_BeginToolSession(session, nullptr, kEnglish, &tool) != 0) return ReportError(TavFlt_GetErrorA());
  bool good = true;
  ImportErrors errors;
  TavFlt_RegisterLogCallBackA(tool, Log, &errors);
  tagFLTSESSION* import = nullptr;
  if (TavFlt_BeginImportSessionA(tool, nullptr, infobase, nullptr, nullptr, &import) == 0) {
    for (; *files; ++files) good = TavFlt_ImportFileA(import, "BrixaFlatFile", *files) == 0 && good;
    good = TavFlt_CloseOutputFile(import) == 0 && good;
    TavFlt_EndFilterSession(import);
  }
  TavFlt_EndToolSession(tool);
  return good && import && !errors.any;
}

bool Build(tagTAVSESSION* session, const char* output, const std::string& language, char** files) {
  tagTAVCREATEOPTIONSA options{.size = sizeof options, .flags = TAVCREATE_HEADINGS, .compression = 1};
  (language + ".dll").copy(options.language, sizeof options.language - 1);
  tagTAV* infobase = nullptr;
  if (Tav_CreateInfobaseA(session, output, &options, &infobase) != 0) return ReportError(Tav_GetErrorA());
  const bool built = Import(session, infobase, files) &&
                     (Tav_CommitA(infobase, nullptr, nullptr) == 0 || ReportError(Tav_GetErrorA()));
  Tav_CloseInfobase(infobase);
  return built;
}

}  // namespace

int main(int count, char** arguments) {
  tagTAVSESSION* session = nullptr;
  if (count < 4) return !ReportError("OUTPUT LANGUAGE FLAT_FILE... expected");
  if (Tav_Initialize(kEnglish) != 0 || Tav_CreateSession(&session) != 0) return !ReportError(Tav_GetErrorA());
  const char* output = arguments[1];
  fs::remove(output);
  const bool built = Build(session, output, arguments[2], arguments + 3);
  Tav_DestroySession(session);
  Tav_Terminate();
  if (!built) return fs::remove(output), 1;
  fs::permissions(output, fs::perms::owner_read | fs::perms::group_read | fs::perms::others_read);
  return 0;
}
