// Converts a page from the command line, to try the filter by hand:
//
//   convert_html /usr/share/doc/sqlite3/index.html out.tav "LevelsDeep=9;MaxDocs=2000;AnyHost=0"
//
// The output can also be a *.tmf or *.txt file, and the input a *.tmf or *.tav file.
#include <cstdio>
#include <string>

#include "filters/filter_framework_interface.h"

int main(int count, char** arguments) {
  if (count < 3) return std::puts("convert_html INPUT OUTPUT [OPTIONS]"), 2;
  const std::string from = arguments[1], to = arguments[2];
  const std::string options = "{Options:" + std::string(count > 3 ? arguments[3] : "") + '}';
  const auto tool = [](const std::string& file, const char* otherwise) {
    return file.ends_with(".tav") ? "Infobase" : file.ends_with(".tmf") ? "BrixaFlatFile" : otherwise;
  };
  tagTAVSESSION* manager = nullptr;
  tagTOOLSESSION* tools = nullptr;
  if (Tav_Initialize(0x409) || Tav_CreateSession(&manager) ||
      TavFlt_BeginToolSession(manager, nullptr, 0x409, &tools))
    return 1;
  TavFlt_RegisterLogCallBackA(
      tools, [](void*, const char* text, FLTLOGTYPE) { std::puts(text ? text : ""); }, nullptr);

  const tagFLTFILENODE source{
      .file = from.c_str(), .tool = tool(from, "HTMLLocal"), .options = options.c_str()};
  const tagFLTFILENODE target{.file = to.c_str(), .tool = tool(to, "Text")};
  const tagFLTFILELIST input{.kind = STEPIO_SOURCES, .first = &source}, output{.first = &target};
  const int32_t result = TavFlt_DoStepConvertA(tools, nullptr, nullptr, 0, &input, &output);
  TavFlt_EndToolSession(tools);
  Tav_Terminate();
  return result != 0;
}
