// An import filter for recipes:
//
//   = Soups                 heading of a chapter
//   == Pumpkin soup         heading of a recipe
//   @pumpkin.png            picture in the same folder
//   Cut the pumpkin and boil it for 20 minutes.
//
// filters/kit/exported_functions.h explains how to build and install a filter. The comment on
// tagFLTREGISTERTOOL explains how users can change the option "Pictures".
#include <filesystem>
#include <fstream>
#include <string>

#include "filters/kit/exported_functions.h"
#include "filters/kit/options.h"

struct Recipes {
  tagFLTSESSION* session;
  bool importsPictures;
  std::string path;
  uint32_t line = 0;

  int32_t Parse(const char* file, flt::CodeSink send) {
    path = file;
    std::ifstream input(path);
    if (!input) return TFERR_FILE;
    const uintmax_t fileSize = std::filesystem::file_size(path);
    uintmax_t readSize = 0;

    // Define the levels of headings, from the highest to the lowest. Properties without a bit in `mask` get
    // default values.
    tagTAVCHARA large{}, bold{};
    large.size = bold.size = sizeof(tagTAVCHARA);
    large.mask = TAVCHAR_SIZE;
    large.fontSize = 400;  // 20 twips are one point
    bold.mask = TAVCHAR_BOLD;
    bold.bold = 1;
    const tagFLTCHARPARADEF chapter{.charFormat = &large}, recipe{.charFormat = &bold};
    send(TF_ADD_LEVEL, "Chapter");
    send(TF_ADD_LEVEL, "Recipe");
    send(TF_END_LIST);
    send(TF_DEFINE_LEVEL_STYLE, "Chapter", &chapter);
    send(TF_DEFINE_LEVEL_STYLE, "Recipe", &recipe);

    std::string text;
    for (line = 1; std::getline(input, text); ++line) {
      int32_t result = 0;
      if (text.starts_with("= "))
        result = SendRecord("Chapter", text.substr(2), send);
      else if (text.starts_with("== "))
        result = SendRecord("Recipe", text.substr(3), send);
      else if (!text.starts_with("@"))
        result = SendRecord(nullptr, text, send);
      else if (importsPictures)
        result = SendPicture(text.substr(1), send);
      readSize += text.size() + 1;
      if (result >= 0) result = send(TF_STATUS_UPDATE, nullptr, readSize * 100 / fileSize);
      if (result < 0) return result;
    }
    return 0;
  }

  // If `level` isn't null, the record is a heading.
  int32_t SendRecord(const char* level, const std::string& text, flt::CodeSink send) {
    const int32_t result = send(TF_RECORD_NEW, level);
    return result < 0 ? result : send.Text(text);
  }

  int32_t SendPicture(const std::string& name, flt::CodeSink send) {
    const std::string file = path.substr(0, path.rfind('/') + 1) + name;
    if (name.find('/') != name.npos || !std::ifstream(file)) {
      session->log(session, nullptr,
                   "@Recipes:2001,IP; The picture '%s' is not in the folder of the recipes.",
                   reinterpret_cast<uintptr_t>(name.c_str()), 0);
      return 0;
    }
    int32_t result = SendRecord(nullptr, "", send);
    if (result < 0) return result;
    FLTOBJECTDEF object{.file = file.c_str(), .handler = "Picture"};
    result = send(TF_OK_BRIXA_OBJECT, name.c_str(), &object);
    if (result == 0) result = send(TF_DEFINE_BRIXA_OBJECT, name.c_str(), &object);
    return result < 0 ? result : send(TF_BRIXA_OBJECT, name.c_str());
  }
};

extern "C" int32_t FromFltInit_Recipes(uint32_t version, tagFLTSESSION* session, tagFLTOPTREAD* options,
                                       const char*, tagFLTFROMINFO* info) {
  if (version < FLT_VERSION) return TFERR_VERSION;
  info->instance = new Recipes{session, flt::FltOptGetInt(options, "Pictures", 1) != 0, {}};
  info->end = [](void* recipes) { delete static_cast<Recipes*>(recipes); };
  info->parse = [](void* recipes, void* file, TFCODEPROC next, void* nextContext) {
    return static_cast<Recipes*>(recipes)->Parse(static_cast<const char*>(file), {next, nextContext});
  };
  // Reports which line of the file is being read, so that messages can show this position.
  info->request = [](void* recipes, FLTREQUEST request, void* data, uintptr_t) -> int32_t {
    if (request != FLTREQUEST_POSITION) return TFERR_NOT_HANDLED;
    auto* position = static_cast<tagFLTPOSINFO*>(data);
    position->kind = FLTPOS_LINE;
    position->file = static_cast<Recipes*>(recipes)->path.c_str();
    position->line = static_cast<Recipes*>(recipes)->line;
    return 0;
  };
  return 0;
}

extern "C" ISMYFILE FromFltIsMyFile_Recipes(tagTOOLSESSION*, tagFLTOPTREAD*, const char* file) {
  std::string start;
  std::getline(std::ifstream(file), start);
  return start.starts_with("= ") ? ISMYFILE_YES : ISMYFILE_NO;
}

extern "C" int32_t BrixaTools_RegisterA(tagTOOLSESSION* tool, void* window, const char* library,
                                        FLTREGISTERPROC enter) {
  const tagFLTREGISTERTOOL recipes{.type = FLTTYPE_FROM,
                                   .name = "Recipes",
                                   .displayName = "Recipes",
                                   .patterns = "*.RCP",
                                   .options = "Pictures=1"};
  return enter(tool, window, library, FLT_VERSION, 1, &recipes);
}
