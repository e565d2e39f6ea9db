// An object handler for tests. Its files and objects contain a single line. The line begins with the class
// for which the handler is registered. In a hypergraphic, this is followed by the names of the objects to
// which its regions link. If the line is "damaged", the handler returns an error. It rejects the file with
// the line "Picture large" because of its size.
#include <fstream>
#include <sstream>

#include "common/link_data.h"
#include "filters/framework/infobase/embedded_object_copying.h"
#include "filters/framework/infobase/properties_and_name_lists.h"
#include "uikit/base/hypergraphic_handler_interface.h"
#include "uikit/base/obj.h"

using namespace framework::infobase;

struct tagOBJECT {};

const char* Obj_GetErrorA() {
  return "100% damaged";
}

int32_t Obj_LoadFromFileA(tagTAV* infobase, const char* name, const tagTAVID*, const char*, const char* path,
                          ObjProgressProc, void*) {
  std::string text;
  tagTAVID id;
  if (!std::getline(std::ifstream(path), text) || text == "damaged") return 1;
  if (text == "Picture large") return kObjTooManyPixels;
  if (const int32_t result = CreateEmptyObject(infobase, kHandlerObjectsClass, name, &id)) return result;
  if (ReplaceObject(infobase, id, text)) return 1;
  const Properties properties(infobase, id);
  return properties.WriteText(kHandlerProperty, text.substr(0, text.find(' '))) ||
         properties.WriteText(kOriginalFileProperty, path);
}

int32_t Obj_StoreToFileA(tagTAV* infobase, const tagTAVID* id, const char* type, const char* path,
                         ObjProgressProc, void*) {
  std::string text;
  return ReadObject(infobase, *id, &text) || text == "damaged" ||
         !(std::ofstream(path) << text << (type ? type : ""));
}

int32_t Obj_Load(tagCLIENT*, tagTAV*, const tagTAVID*, ZDC, tagOBJECT** object) {
  *object = new tagOBJECT;
  return 0;
}
int32_t Obj_GetSize(tagOBJECT*, int32_t* width, int32_t* height) {
  *width = 30, *height = 40;
  return 0;
}
void Obj_Destroy(tagOBJECT* object) {
  delete object;
}

void Hgx_GetVersion(tagTAV*, const tagTAVID*, uint32_t* version) {
  *version = 2;
}

int32_t Hgx_ReadLinks(uint32_t, tagTAV* infobase, const tagTAVID* id, tagTAVOBJECT*, HgxLinkProc proc,
                      void* user) {
  std::string text;
  if (const int32_t result = ReadObject(infobase, *id, &text)) return result;
  std::istringstream words(text);
  for (std::string word; words >> word;) {
    common::LinkData link{common::LinkType::kObject};
    if (Tav_GetObjectIDA(infobase, kHandlerObjectsClass, word.c_str(), &link.id) != TAV_OK) continue;
    const std::vector<uint8_t> data = *common::WriteLinkData(link);
    const tagHGXLINK region{.link = common::MakeLink(link.type, data)};
    if (const int32_t result = proc(infobase, &region, user)) return result;
  }
  return 0;
}

int32_t Hgx_LoadLinks(tagTAV* infobase, const tagTAVID* id, const char* path) {
  std::string text, links;
  return !std::getline(std::ifstream(path), links) || ReadObject(infobase, *id, &text) ||
         ReplaceObject(infobase, *id, text + " " + links);
}

// Stores the property "FOUND", which contains a plus sign for each link whose target exists.
int32_t Hgx_StoreTargets(tagTAV* infobase, const tagTAVID* id) {
  std::string found;
  const auto count = [](tagTAV*, const tagHGXLINK*, void* user) -> int32_t {
    return static_cast<std::string*>(user)->push_back('+'), 0;
  };
  return Hgx_ReadLinks(2, infobase, id, nullptr, count, &found) ||
         Properties(infobase, *id).Write("FOUND", found);
}
