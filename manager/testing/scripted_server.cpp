#include "scripted_server.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <memory>
#include <vector>

namespace {

struct Item {
  std::string name;
  tagTAVID id;
  tagTAVCHARA format = {};
  tagTAVPARA para = {};
  tagTAVSTYLE style = {};
  uint32_t type = 0, indexOptions = 0, flags = 0;
};
struct Record {
  tagTAVID id;
  tagTAVID level = {};
  std::string text;
  uint32_t version = 1;
};
using ObjectKey = std::pair<std::string, std::string>;            // class and name
using PropertyKey = std::tuple<uint32_t, tagTAVID, std::string>;  // type, owner and name

// Everything that is saved.
struct Content {
  uint32_t version = 1;
  uint32_t lastId = 100;
  std::map<uint32_t, std::vector<Item>> items;  // by kind; levels in their order
  std::map<ObjectKey, std::pair<tagTAVID, std::string>> objects;
  std::map<PropertyKey, std::string> properties;
  std::vector<Record> records;
  tagTAVID partition = {};
};

struct Failure {
  int32_t code;
  std::string text;
};

Script script;
std::map<std::string, Content>& Saved() {
  static std::map<std::string, Content> saved;
  return saved;
}

struct Handle {
  Handle() { script.handles.insert(this); }
  ~Handle() { script.handles.erase(this); }
  Handle(const Handle&) = delete;
};

}  // namespace

struct tagSRVSESSION : Handle {
  std::set<tagSRVTAV*> infobases;
};

struct tagSRVPAGE : Handle {
  tagSRVBINDER* binder;
  std::string description;
  std::vector<tagTAVID> view;
  std::set<tagTAVID> tagged;
};

struct tagSRVBINDER : Handle {
  tagSRVTAV* tav;
  std::string query;
  SrvPageEventProc proc;
  void* user;
  std::vector<std::unique_ptr<tagSRVPAGE>> pages;
  bool isAsync = false;
  std::string asyncQuery;
  TavQueryProc progress = nullptr;
  void* progressUser = nullptr;
};

struct tagSRVOBJECT : Handle {
  tagSRVTAV* tav;
  ObjectKey key;
  tagTAVID id;
  bool writes;
  std::string content;
};

struct tagSRVRECORD : Handle {
  tagSRVTAV* tav;
  tagSRVPAGE* page;
  bool isNew;
  tagTAVID after, id;
  std::string text;
  bool hasFailed = false;
};

struct tagSRVTAV : Handle {
  tagSRVSESSION* session;
  std::string path;
  Content now;
  std::vector<std::unique_ptr<tagSRVBINDER>> binders;
  std::set<tagSRVOBJECT*> objects;
  std::set<tagSRVRECORD*> records;

  ~tagSRVTAV() {
    for (auto* object : objects) delete object;
    for (auto* record : records) delete record;
  }
  tagTAVID NewId() { return {++now.lastId, 0, 7, 9}; }
};

namespace {

// The frame of every entry point: counts, fails on request, turns failures into code and text.
int32_t Run(const char* name, char* error, const std::function<void()>& work) {
  ++script.calls[name];
  try {
    if (const auto fail = script.failing.find(name); fail != script.failing.end()) {
      const int32_t code = fail->second;
      script.failing.erase(fail);
      throw Failure{code, script.failure};
    }
    work();
    return TAV_OK;
  } catch (const Failure& failure) {
    strncpy(error, failure.text.c_str(), SRV_ERROR_SIZE - 1);
    error[SRV_ERROR_SIZE - 1] = 0;
    return failure.code;
  }
}

int32_t RunOn(const char* name, const tagSRVTAV* tav, uint32_t* version, char* error,
              const std::function<void()>& work) {
  return Run(name, error, [&] {
    work();
    if (version) *version = tav->now.version;
  });
}

[[noreturn]] void Missing() {
  throw Failure{TAV_NOT_FOUND, "There is no such item."};
}
[[noreturn]] void End() {
  throw Failure{TAV_END_OF_DATA, "End of data."};
}

std::string PathOf(const char* locator) {
  const char* end = strchr(locator, '>');
  return end ? end + 1 : locator;
}

Item& FindItem(tagSRVTAV* tav, uint32_t kind, const std::function<bool(const Item&)>& test) {
  auto& items = tav->now.items[kind];
  const auto found = std::find_if(items.begin(), items.end(), test);
  if (found == items.end()) Missing();
  return *found;
}
std::string Lower(std::string text) {
  for (char& c : text) c = static_cast<char>(c >= 'A' && c <= 'Z' ? c + 32 : c);
  return text;
}
Item& FindItem(tagSRVTAV* tav, uint32_t kind, const char* name) {
  return FindItem(tav, kind, [&](const Item& item) { return Lower(item.name) == Lower(name); });
}
Item& FindItem(tagSRVTAV* tav, uint32_t kind, const tagTAVID* id) {
  return FindItem(tav, kind, [&](const Item& item) { return item.id == *id; });
}
uint32_t DepthOf(tagSRVTAV* tav, const Item& level) {
  return static_cast<uint32_t>(&level - tav->now.items[SRV_LEVEL].data()) + 1;
}

tagTAVID AddItem(tagSRVTAV* tav, uint32_t kind, Item item, size_t place) {
  auto& items = tav->now.items[kind];
  for (const Item& other : items) {
    if (Lower(other.name) == Lower(item.name)) throw Failure{TAV_EXISTS, "The name is taken."};
  }
  item.id = tav->NewId();
  items.insert(items.begin() + static_cast<ptrdiff_t>(std::min(place, items.size())), item);
  return item.id;
}
constexpr size_t kAtEnd = SIZE_MAX;

void GiveName(const Item& item, char* name) {
  strcpy(name, item.name.c_str());
}

// ---- Pages ----

std::vector<Record>::iterator FindRecord(tagSRVTAV* tav, const tagTAVID& id) {
  return std::find_if(tav->now.records.begin(), tav->now.records.end(),
                      [&](const Record& record) { return record.id == id; });
}

bool IsInView(const tagSRVPAGE& page, const Record& record) {
  return page.description != "[hits]" || record.text.find(page.binder->query) != std::string::npos;
}

void FillView(tagSRVPAGE& page) {
  page.view.clear();
  for (const Record& record : page.binder->tav->now.records) {
    if (IsInView(page, record)) page.view.push_back(record.id);
  }
}

// Depends on the record, on the heading above it, on the binder's query and on the page's tags.
std::string Render(const tagSRVPAGE& page, uint32_t index) {
  tagSRVTAV* tav = page.binder->tav;
  const auto record = FindRecord(tav, page.view.at(index));
  auto heading = record;
  while (heading != tav->now.records.begin() && heading->level == tagTAVID{}) --heading;
  const bool isHit =
      !page.binder->query.empty() && record->text.find(page.binder->query) != std::string::npos;
  return heading->text.substr(0, 10) + "/" + record->text + (isHit ? "!" : "") +
         (page.tagged.count(record->id) ? "+" : "");
}

// Every page but the one in which the client made the change hears of it.
void RecordChanged(tagSRVTAV* tav, tagSRVPAGE* origin, const tagTAVID& id) {
  for (const auto& binder : tav->binders) {
    for (const auto& page : binder->pages) {
      const std::vector<tagTAVID> before = page->view;
      FillView(*page);
      if (page.get() == origin) continue;
      const auto was = std::find(before.begin(), before.end(), id);
      const auto is = std::find(page->view.begin(), page->view.end(), id);
      const bool wasThere = was != before.end(), isThere = is != page->view.end();
      if (!wasThere && !isThere) continue;
      const uint32_t event = !wasThere ? TAV_PAGE_INSERTED : !isThere ? TAV_PAGE_REMOVED : TAV_PAGE_CHANGED;
      const auto place = isThere ? is - page->view.begin() : was - before.begin();
      binder->proc(binder->user, page.get(), event, static_cast<uint32_t>(place), 1);
    }
  }
}

void SetQuery(tagSRVBINDER* binder, const std::string& query) {
  if (query == "error") throw Failure{TAV_FAILED, "The query is wrong."};
  binder->query = query;
  for (const auto& page : binder->pages) {
    const std::vector<tagTAVID> before = page->view;
    FillView(*page);
    const bool isRebuilt = page->view != before;
    binder->proc(binder->user, page.get(), isRebuilt ? TAV_PAGE_REBUILT : TAV_PAGE_CHANGED, 0,
                 isRebuilt ? 0 : 0xFFFFFFFF);
  }
}

tagSRVPAGE* AddPage(tagSRVBINDER* binder, const char* description) {
  auto page = std::make_unique<tagSRVPAGE>();
  page->binder = binder;
  page->description = description;
  FillView(*page);
  return binder->pages.emplace_back(std::move(page)).get();
}

tagSRVTAV* TavOf(const tagSRVPAGE* page) {
  return page->binder->tav;
}

tagTAVID IdAt(const tagSRVPAGE* page, uint32_t index) {
  if (index >= page->view.size()) End();
  return page->view[index];
}

void Search(const tagSRVPAGE* page, const tagTAVID& id, uint32_t* index, int32_t* flag) {
  const auto found = std::find(page->view.begin(), page->view.end(), id);
  *index = found == page->view.end() ? 0 : static_cast<uint32_t>(found - page->view.begin());
  *flag = found == page->view.end();
}

// ---- Lists of names ----

std::vector<std::string> NamesOf(tagSRVTAV* tav, uint32_t kind, const std::string& scope) {
  std::set<std::string> names;
  if (kind == SRV_OBJECTS) {
    for (const auto& [key, object] : tav->now.objects) {
      if (key.first == scope) names.insert(key.second);
    }
  } else if (kind == SRV_WORDS) {
    for (const Record& record : tav->now.records) {
      for (size_t at = 0; at < record.text.size();) {
        const size_t end = std::min(record.text.find(' ', at), record.text.size());
        if (end > at) names.insert(record.text.substr(at, end - at));
        at = end + 1;
      }
    }
  } else {
    for (const Item& item : tav->now.items[kind]) names.insert(item.name);
  }
  return {names.begin(), names.end()};
}

void Iterate(const std::vector<std::string>& names, const std::string& start, uint32_t before, bool forward,
             SrvNameProc proc, void* user) {
  const auto count = static_cast<ptrdiff_t>(names.size());
  ptrdiff_t from = forward ? 0 : count - 1;
  if (!start.empty()) from = std::lower_bound(names.begin(), names.end(), start) - names.begin();
  if (from < 0 || from >= count) End();
  const ptrdiff_t step = forward ? 1 : -1;
  ptrdiff_t at = std::clamp<ptrdiff_t>(from - step * static_cast<ptrdiff_t>(before), 0, count - 1);
  for (; at >= 0 && at < count; at += step) {
    const uint32_t flags = (at == from ? SRV_NAME_AT_START : 0) | (at == 0 ? SRV_NAME_FIRST : 0) |
                           (at == count - 1 ? SRV_NAME_LAST : 0);
    if (!proc(user, flags, names[static_cast<size_t>(at)].c_str())) return;
  }
}

}  // namespace

#define ENTRY extern "C" SRV_EXPORT

ENTRY Script* Scripted_GetScript() {
  return &script;
}
static std::string RenderRecord(tagSRVPAGE* page, uint32_t index) {
  return index < page->view.size() ? Render(*page, index) : "(end)";
}
ENTRY RenderProc Scripted_GetRender() {
  return &RenderRecord;
}

// ---- The library and sessions ----

uint32_t Srv_GetServerVersion(void) {
  return 1024;
}
int32_t Srv_Initialize(uint32_t, char* error) {
  return Run("Srv_Initialize", error, [] {});
}
void Srv_Terminate(void) {
  ++script.calls["Srv_Terminate"];
}
int32_t Srv_GetFullServerName(const char* locator, char* name, char*) {
  ++script.calls["Srv_GetFullServerName"];
  const std::string server = Lower(std::string(locator, strchr(locator, '>') - locator + 1));
  if (server != "<.//>" && server != "<.>" && server != "<./a/>") return TAV_NOT_FOUND;
  strcpy(name, "<.//>");
  return TAV_OK;
}
int32_t Srv_CreateSession(const char*, SrvSessionProc, void*, tagSRVSESSION** session, char* error) {
  return Run("Srv_CreateSession", error, [&] { *session = new tagSRVSESSION; });
}
void Srv_DestroySession(tagSRVSESSION* session) {
  ++script.calls["Srv_DestroySession"];
  for (auto* tav : session->infobases) delete tav;
  delete session;
}
int32_t Srv_ValidateSession(tagSRVSESSION*) {
  return 1;
}
void Srv_DumpSession(tagSRVSESSION*) {}
void Srv_SetContentSession(tagSRVSESSION*) {
  ++script.calls["Srv_SetContentSession"];
}
int32_t Srv_EnumInfobasesOnVolume(tagSRVSESSION* session, const char*, SrvInfobaseProc proc, void* user,
                                  char* error) {
  return Run("Srv_EnumInfobasesOnVolume", error, [&] {
    for (auto* tav : std::set(session->infobases)) proc(user, tav);
  });
}
int32_t Srv_EnumLanguageModules(tagSRVSESSION*, SrvModuleProc proc, void* user, char* error) {
  return Run("Srv_EnumLanguageModules", error, [&] { proc(user, "English"); });
}
int32_t Srv_GetLanguageModuleInfo(tagSRVSESSION*, const char*, char* file, uint32_t* first, uint32_t* second,
                                  char* error) {
  return Run("Srv_GetLanguageModuleInfo", error, [&] {
    strcpy(file, "tavenu4.dll");
    *first = 1;
    *second = 2;
  });
}
uint32_t Srv_GetFileVersion(tagSRVSESSION*, const char* locator, char* error) {
  if (Saved().count(PathOf(locator))) return 1024;
  strcpy(error, "This is no infobase.");
  return 0;
}

// ---- Infobases ----

static tagSRVTAV* OpenContent(tagSRVSESSION* session, const char* locator, Content content,
                              uint32_t* rights) {
  auto* tav = new tagSRVTAV;
  tav->session = session;
  tav->path = PathOf(locator);
  tav->now = std::move(content);
  session->infobases.insert(tav);
  *rights = script.rights;
  return tav;
}
int32_t Srv_CreateInfobase(tagSRVSESSION* session, const char* locator, tagSRVTAV*,
                           const tagTAVCREATEOPTIONSA*, void*, uint32_t* rights, tagSRVTAV** tav,
                           uint32_t* version, char* error) {
  return Run("Srv_CreateInfobase", error, [&] {
    *tav = OpenContent(session, locator, Content(), rights);
    *version = (*tav)->now.version;
  });
}
int32_t Srv_DestroyInfobase(tagSRVSESSION*, const char* locator, char* error) {
  return Run("Srv_DestroyInfobase", error, [&] { Saved().erase(PathOf(locator)); });
}
int32_t Srv_OpenInfobase(tagSRVSESSION* session, const char* locator, const tagTAVOPENOPTIONSA* options,
                         void*, SrvLocateProc, void*, uint32_t* rights, tagSRVTAV** tav, uint32_t* version,
                         char* error) {
  return Run("Srv_OpenInfobase", error, [&] {
    script.openOptions = *options;
    script.locator = locator;
    const auto saved = Saved().find(PathOf(locator));
    if (saved == Saved().end()) Missing();
    *tav = OpenContent(session, locator, saved->second, rights);
    *version = (*tav)->now.version;
  });
}
void Srv_CloseInfobase(tagSRVTAV* tav) {
  ++script.calls["Srv_CloseInfobase"];
  tav->session->infobases.erase(tav);
  delete tav;
}
int32_t Srv_RefreshInfobase(tagSRVTAV* tav, uint32_t* version, char* error) {
  return RunOn("Srv_RefreshInfobase", tav, version, error, [] {});
}
int32_t Srv_Commit(tagSRVTAV* tav, TavProgressProc progress, void* user, uint32_t* version, char* error) {
  return RunOn("Srv_Commit", tav, version, error, [&] {
    if (progress && !progress(user, 50, "")) throw Failure{TAV_FAILED, "Canceled."};
    ++tav->now.version;
    Saved()[tav->path] = tav->now;
  });
}
int32_t Srv_Rollback(tagSRVTAV* tav, uint32_t* version, char* error) {
  return RunOn("Srv_Rollback", tav, version, error, [&] { tav->now = Saved()[tav->path]; });
}
int32_t Srv_UpdateIndex(tagSRVTAV* tav, TavProgressProc, void*, uint32_t* version, char* error) {
  return RunOn("Srv_UpdateIndex", tav, version, error, [] {});
}
int32_t Srv_ChangePassPhrase(tagSRVTAV* tav, const char*, const char*, uint32_t* version, char* error) {
  return RunOn("Srv_ChangePassPhrase", tav, version, error, [] {});
}
int32_t Srv_Confirm(tagSRVTAV* tav, int32_t, TavProgressProc, void*, uint32_t* version, char* error) {
  return RunOn("Srv_Confirm", tav, version, error, [] {});
}
int32_t Srv_Optimize(tagSRVTAV* tav, const char*, const tagTAVOPTIMIZEOPTIONSA*, TavProgressProc, void*,
                     uint32_t* version, char* error) {
  return RunOn("Srv_Optimize", tav, version, error, [] {});
}
int32_t Srv_GetOptions(tagSRVTAV* tav, tagTAVCREATEOPTIONSA* create, tagTAVOPENOPTIONSA* open,
                       uint32_t* version, char* error) {
  return RunOn("Srv_GetOptions", tav, version, error, [&] { create->flags = open->access = 2; });
}
int32_t Srv_Validate(tagSRVTAV*) {
  return 1;
}
void Srv_Dump(tagSRVTAV*) {}
int32_t Srv_ProcessInfobasePassPhrase(tagSRVTAV*, const char*, tagTAVSECURE_PASSBLK*, char*) {
  return 0;
}
int32_t Srv_ValidateInfobasePassPhrase(tagSRVTAV*, const char*, const tagTAVSECURE_PASSBLK*, char*) {
  return 1;
}
int32_t Srv_SetRightsManagerData(tagSRVTAV*, const char*, const void*, uint32_t*, char*) {
  return 0;
}
int32_t Srv_GetRightsManagerData(tagSRVTAV*, char*, void*, uint32_t*, char*) {
  return 0;
}
int32_t Srv_GetInfo(tagSRVTAV* tav, tagBRIXASRVINFO* info, uint32_t* version, char* error) {
  return RunOn("Srv_GetInfo", tav, version, error, [&] {
    if (info->size != sizeof *info) throw Failure{TAV_FAILED, "Wrong size."};
    info->infobaseVersion = 1024;
    info->id = {1, 2, 3, 4};
    info->defaultPartition = tav->now.partition;
    strcpy(info->locator, tav->path.c_str());
    info->isWriteable = 1;
    info->languageModule = 77;
  });
}
int32_t Srv_SetInfo(tagSRVTAV* tav, const tagTAVID* partition, uint32_t* version, char* error) {
  return RunOn("Srv_SetInfo", tav, version, error, [&] { tav->now.partition = *partition; });
}
int32_t Srv_GetControlFilePaths(tagSRVTAV* tav, char* log, char* lock, uint32_t* version, char* error) {
  return RunOn("Srv_GetControlFilePaths", tav, version, error, [&] { *log = *lock = 0; });
}
int32_t Srv_SetControlFilePaths(tagSRVTAV* tav, const char*, const char*, uint32_t* version, char* error) {
  return RunOn("Srv_SetControlFilePaths", tav, version, error, [] {});
}
int32_t Srv_ReconcileShadow(tagSRVTAV* tav, uint32_t, uint32_t, TavProgressProc, void*, uint32_t* version,
                            char* error) {
  return RunOn("Srv_ReconcileShadow", tav, version, error, [] {});
}
int32_t Srv_ReconcileRecord(tagSRVPAGE* page, uint32_t, uint32_t, uint32_t, uintptr_t, uintptr_t, uintptr_t,
                            uint32_t* version, char* error) {
  return RunOn("Srv_ReconcileRecord", TavOf(page), version, error, [] {});
}

// ---- Named items ----

int32_t Srv_AddLevel(tagSRVTAV* tav, const char* name, const char* after, const tagTAVSTYLE* style,
                     const tagTAVPARA* para, const tagTAVCHARA* format, const tagTAVID*, tagTAVID* id,
                     uint32_t* depth, uint32_t* version, char* error) {
  return RunOn("Srv_AddLevel", tav, version, error, [&] {
    const size_t place = *after ? DepthOf(tav, FindItem(tav, SRV_LEVEL, after)) : 0;
    *id = AddItem(tav, SRV_LEVEL, {name, {}, *format, *para, *style}, place);
    *depth = static_cast<uint32_t>(place) + 1;
  });
}
static void GiveLevel(tagSRVTAV* tav, const Item& level, tagTAVID* id, char* name, uint32_t* depth,
                      tagTAVSTYLE* style, tagTAVPARA* para, tagTAVCHARA* format) {
  if (id) *id = level.id;
  if (name) GiveName(level, name);
  if (depth) *depth = DepthOf(tav, level);
  *style = level.style;
  *para = level.para;
  *format = level.format;
}
int32_t Srv_ReadLevelName(tagSRVTAV* tav, const char* name, tagTAVID* id, uint32_t* depth, tagTAVSTYLE* style,
                          tagTAVPARA* para, tagTAVCHARA* format, uint32_t* version, char* error) {
  return RunOn("Srv_ReadLevelName", tav, version, error, [&] {
    GiveLevel(tav, FindItem(tav, SRV_LEVEL, name), id, nullptr, depth, style, para, format);
  });
}
int32_t Srv_ReadLevelDepth(tagSRVTAV* tav, uint32_t depth, char* name, tagTAVID* id, tagTAVSTYLE* style,
                           tagTAVPARA* para, tagTAVCHARA* format, uint32_t* version, char* error) {
  return RunOn("Srv_ReadLevelDepth", tav, version, error, [&] {
    const auto& levels = tav->now.items[SRV_LEVEL];
    if (depth == 0 || depth > levels.size()) throw Failure{TAV_FAILED, "Level depth is invalid."};
    GiveLevel(tav, levels[depth - 1], id, name, nullptr, style, para, format);
  });
}
int32_t Srv_ReadLevel(tagSRVTAV* tav, const tagTAVID* id, char* name, uint32_t* depth, tagTAVSTYLE* style,
                      tagTAVPARA* para, tagTAVCHARA* format, uint32_t* version, char* error) {
  return RunOn("Srv_ReadLevel", tav, version, error, [&] {
    GiveLevel(tav, FindItem(tav, SRV_LEVEL, id), nullptr, name, depth, style, para, format);
  });
}
static void WritePara(Item& item, const tagTAVSTYLE* style, const tagTAVPARA* para,
                      const tagTAVCHARA* format) {
  item.style = *style;
  item.para = *para;
  item.format = *format;
}
int32_t Srv_WriteLevel(tagSRVTAV* tav, const tagTAVID* id, const tagTAVSTYLE* style, const tagTAVPARA* para,
                       const tagTAVCHARA* format, uint32_t* version, char* error) {
  return RunOn("Srv_WriteLevel", tav, version, error,
               [&] { WritePara(FindItem(tav, SRV_LEVEL, id), style, para, format); });
}
int32_t Srv_AddField(tagSRVTAV* tav, const char* name, uint32_t type, uint32_t indexOptions,
                     const tagTAVCHARA* format, uint32_t flags, const tagTAVID*, tagTAVID* id,
                     uint32_t* version, char* error) {
  return RunOn("Srv_AddField", tav, version, error, [&] {
    *id = AddItem(tav, SRV_FIELD, {name, {}, *format, {}, {}, type, indexOptions, flags}, kAtEnd);
  });
}
static void GiveField(const Item& field, uint32_t* type, uint32_t* indexOptions, tagTAVCHARA* format,
                      uint32_t* flags) {
  *type = field.type;
  *indexOptions = field.indexOptions;
  *format = field.format;
  *flags = field.flags;
}
int32_t Srv_ReadFieldName(tagSRVTAV* tav, const char* name, tagTAVID* id, uint32_t* type,
                          uint32_t* indexOptions, tagTAVCHARA* format, uint32_t* flags, uint32_t* version,
                          char* error) {
  return RunOn("Srv_ReadFieldName", tav, version, error, [&] {
    const Item& field = FindItem(tav, SRV_FIELD, name);
    *id = field.id;
    GiveField(field, type, indexOptions, format, flags);
  });
}
int32_t Srv_ReadField(tagSRVTAV* tav, const tagTAVID* id, char* name, uint32_t* type, uint32_t* indexOptions,
                      tagTAVCHARA* format, uint32_t* flags, uint32_t* version, char* error) {
  return RunOn("Srv_ReadField", tav, version, error, [&] {
    const Item& field = FindItem(tav, SRV_FIELD, id);
    GiveName(field, name);
    GiveField(field, type, indexOptions, format, flags);
  });
}
int32_t Srv_WriteField(tagSRVTAV* tav, const tagTAVID* id, const tagTAVCHARA* format, uint32_t flags,
                       uint32_t* version, char* error) {
  return RunOn("Srv_WriteField", tav, version, error, [&] {
    Item& field = FindItem(tav, SRV_FIELD, id);
    field.format = *format;
    field.flags = flags;
  });
}
int32_t Srv_GetFieldPictures(tagSRVTAV* tav, uint32_t, char* buffer, uint32_t, uint32_t* used,
                             uint32_t* version, char* error) {
  return RunOn("Srv_GetFieldPictures", tav, version, error, [&] {
    constexpr char kList[] = "d/m/y\0001/2/03\0y";  // the last picture lacks its example
    memcpy(buffer, kList, *used = sizeof kList);
  });
}
int32_t Srv_AddParaStyle(tagSRVTAV* tav, const char* name, const tagTAVSTYLE* style, const tagTAVPARA* para,
                         const tagTAVCHARA* format, const tagTAVID*, tagTAVID* id, uint32_t* version,
                         char* error) {
  return RunOn("Srv_AddParaStyle", tav, version, error, [&] {
    *id = AddItem(tav, SRV_PARA_STYLE, {name, {}, *format, *para, *style}, kAtEnd);
  });
}
int32_t Srv_ReadParaStyleName(tagSRVTAV* tav, const char* name, tagTAVID* id, tagTAVSTYLE* style,
                              tagTAVPARA* para, tagTAVCHARA* format, uint32_t* version, char* error) {
  return RunOn("Srv_ReadParaStyleName", tav, version, error, [&] {
    GiveLevel(tav, FindItem(tav, SRV_PARA_STYLE, name), id, nullptr, nullptr, style, para, format);
  });
}
int32_t Srv_ReadParaStyle(tagSRVTAV* tav, const tagTAVID* id, char* name, tagTAVSTYLE* style,
                          tagTAVPARA* para, tagTAVCHARA* format, uint32_t* version, char* error) {
  return RunOn("Srv_ReadParaStyle", tav, version, error, [&] {
    GiveLevel(tav, FindItem(tav, SRV_PARA_STYLE, id), nullptr, name, nullptr, style, para, format);
  });
}
int32_t Srv_WriteParaStyle(tagSRVTAV* tav, const tagTAVID* id, const tagTAVSTYLE* style,
                           const tagTAVPARA* para, const tagTAVCHARA* format, uint32_t* version,
                           char* error) {
  return RunOn("Srv_WriteParaStyle", tav, version, error,
               [&] { WritePara(FindItem(tav, SRV_PARA_STYLE, id), style, para, format); });
}
int32_t Srv_AddStyle(tagSRVTAV* tav, uint32_t kind, const char* name, const tagTAVCHARA* format,
                     const tagTAVID*, tagTAVID* id, uint32_t* version, char* error) {
  return RunOn("Srv_AddStyle", tav, version, error, [&] {
    *id = AddItem(tav, kind, {name, {}, *format}, kAtEnd);
  });
}
int32_t Srv_ReadStyleName(tagSRVTAV* tav, uint32_t kind, const char* name, tagTAVID* id, tagTAVCHARA* format,
                          uint32_t* version, char* error) {
  return RunOn("Srv_ReadStyleName", tav, version, error, [&] {
    *id = FindItem(tav, kind, name).id;
    *format = FindItem(tav, kind, name).format;
  });
}
int32_t Srv_ReadStyle(tagSRVTAV* tav, uint32_t kind, const tagTAVID* id, char* name, tagTAVCHARA* format,
                      uint32_t* version, char* error) {
  return RunOn("Srv_ReadStyle", tav, version, error, [&] {
    GiveName(FindItem(tav, kind, id), name);
    *format = FindItem(tav, kind, id).format;
  });
}
int32_t Srv_WriteStyle(tagSRVTAV* tav, uint32_t kind, const tagTAVID* id, const tagTAVCHARA* format,
                       uint32_t* version, char* error) {
  return RunOn("Srv_WriteStyle", tav, version, error, [&] { FindItem(tav, kind, id).format = *format; });
}
int32_t Srv_AddItem(tagSRVTAV* tav, uint32_t kind, const char* name, const tagTAVID*, tagTAVID* id,
                    uint32_t* version, char* error) {
  return RunOn("Srv_AddItem", tav, version, error, [&] { *id = AddItem(tav, kind, {name, {}}, kAtEnd); });
}
int32_t Srv_GetItemID(tagSRVTAV* tav, uint32_t kind, const char* name, tagTAVID* id, uint32_t* version,
                      char* error) {
  return RunOn("Srv_GetItemID", tav, version, error, [&] { *id = FindItem(tav, kind, name).id; });
}
int32_t Srv_GetItemName(tagSRVTAV* tav, uint32_t kind, const tagTAVID* id, char* name, uint32_t* version,
                        char* error) {
  return RunOn("Srv_GetItemName", tav, version, error, [&] { GiveName(FindItem(tav, kind, id), name); });
}
int32_t Srv_RemoveItem(tagSRVTAV* tav, uint32_t kind, const char* name, tagTAVID* id, uint32_t* version,
                       char* error) {
  return RunOn("Srv_RemoveItem", tav, version, error, [&] {
    const Item& item = FindItem(tav, kind, name);
    *id = item.id;
    auto& items = tav->now.items[kind];
    items.erase(items.begin() + (&item - items.data()));
  });
}
int32_t Srv_RenameItem(tagSRVTAV* tav, uint32_t kind, const char* oldName, const char* newName,
                       uint32_t* version, char* error) {
  return RunOn("Srv_RenameItem", tav, version, error, [&] { FindItem(tav, kind, oldName).name = newName; });
}
int32_t Srv_Iterate(tagSRVTAV* tav, uint32_t kind, const char* scope, const char*, const char* start,
                    uint32_t before, int32_t forward, SrvNameProc proc, void* user, uint32_t* version,
                    char* error) {
  return RunOn("Srv_Iterate", tav, version, error,
               [&] { Iterate(NamesOf(tav, kind, scope), start, before, forward, proc, user); });
}
int32_t Srv_Find(tagSRVPAGE* page, uint32_t, const tagTAVID*, uint32_t* index, int32_t* missing,
                 uint32_t* version, char* error) {
  return RunOn("Srv_Find", TavOf(page), version, error, [&] {
    *index = 0;
    *missing = 1;
  });
}

// ---- Objects and properties ----

static tagSRVOBJECT* OpenObject(tagSRVTAV* tav, const ObjectKey& key, const tagTAVID& id, bool writes) {
  auto* object = new tagSRVOBJECT;
  object->tav = tav;
  object->key = key;
  object->id = id;
  object->writes = writes;
  if (!writes) object->content = tav->now.objects[key].second;
  tav->objects.insert(object);
  return object;
}
static ObjectKey FindObject(tagSRVTAV* tav, const tagTAVID& id) {
  for (const auto& [key, object] : tav->now.objects) {
    if (object.first == id) return key;
  }
  Missing();
}
int32_t Srv_CreateObject(tagSRVTAV* tav, const char* className, const char* name, const tagTAVID*,
                         tagTAVID* id, tagSRVOBJECT** object, uint32_t* version, char* error) {
  return RunOn("Srv_CreateObject", tav, version, error, [&] {
    if (tav->now.objects.count({className, name})) throw Failure{TAV_EXISTS, "The name is taken."};
    *id = tav->NewId();
    *object = OpenObject(tav, {className, name}, *id, true);
  });
}
int32_t Srv_DestroyObject(tagSRVTAV* tav, const char* className, const char* name, uint32_t* version,
                          char* error) {
  return RunOn("Srv_DestroyObject", tav, version, error, [&] {
    if (!tav->now.objects.erase({className, name})) Missing();
  });
}
int32_t Srv_RenameObject(tagSRVTAV* tav, const char* className, const char* oldName, const char* newName,
                         uint32_t* version, char* error) {
  return RunOn("Srv_RenameObject", tav, version, error, [&] {
    auto node = tav->now.objects.extract({className, oldName});
    if (!node) Missing();
    node.key().second = newName;
    tav->now.objects.insert(std::move(node));
  });
}
int32_t Srv_OpenObject(tagSRVTAV* tav, const tagTAVID* id, uint32_t access, uint32_t* size,
                       tagSRVOBJECT** object, uint32_t* version, char* error) {
  return RunOn("Srv_OpenObject", tav, version, error, [&] {
    const ObjectKey key = FindObject(tav, *id);
    *size = static_cast<uint32_t>(tav->now.objects[key].second.size());
    *object = OpenObject(tav, key, *id, access == 2);
  });
}
int32_t Srv_CloseObject(tagSRVOBJECT* object, int32_t keep, char* error) {
  const std::unique_ptr<tagSRVOBJECT> closed(object);
  object->tav->objects.erase(object);
  return Run("Srv_CloseObject", error, [&] {
    if (keep && object->writes) object->tav->now.objects[object->key] = {object->id, object->content};
  });
}
int32_t Srv_ReadObject(tagSRVOBJECT* object, void* buffer, uint32_t count, uint32_t offset, uint32_t* read,
                       uint32_t* version, char* error) {
  return RunOn("Srv_ReadObject", object->tav, version, error, [&] {
    *read = offset < object->content.size()
                ? static_cast<uint32_t>(object->content.copy(static_cast<char*>(buffer), count, offset))
                : 0;
  });
}
int32_t Srv_WriteObject(tagSRVOBJECT* object, const void* bytes, uint32_t count, uint32_t* version,
                        char* error) {
  return RunOn("Srv_WriteObject", object->tav, version, error,
               [&] { object->content.append(static_cast<const char*>(bytes), count); });
}
int32_t Srv_GetObjectID(tagSRVTAV* tav, const char* className, const char* name, tagTAVID* id,
                        uint32_t* version, char* error) {
  return RunOn("Srv_GetObjectID", tav, version, error, [&] {
    const auto found = tav->now.objects.find({className, name});
    if (found == tav->now.objects.end()) Missing();
    *id = found->second.first;
  });
}
int32_t Srv_GetObjectName(tagSRVTAV* tav, const tagTAVID* id, char* className, char* name, uint32_t* version,
                          char* error) {
  return RunOn("Srv_GetObjectName", tav, version, error, [&] {
    const ObjectKey key = FindObject(tav, *id);
    strcpy(className, key.first.c_str());
    strcpy(name, key.second.c_str());
  });
}
int32_t Srv_RemoveProperty(tagSRVTAV* tav, const tagTAVID* owner, uint32_t type, const char* name,
                           uint32_t* version, char* error) {
  return RunOn("Srv_RemoveProperty", tav, version, error, [&] {
    if (!tav->now.properties.erase({type, *owner, name})) Missing();
  });
}
int32_t Srv_ReadProperty(tagSRVTAV* tav, const tagTAVID* owner, uint32_t type, const char* name,
                         SrvPropertyProc proc, void* user, uint32_t* version, char* error) {
  return RunOn("Srv_ReadProperty", tav, version, error, [&] {
    const auto found = tav->now.properties.find({type, *owner, name});
    if (found == tav->now.properties.end()) Missing();
    proc(user, owner, type, name, found->second.data(), static_cast<uint32_t>(found->second.size()));
  });
}
int32_t Srv_WriteProperty(tagSRVTAV* tav, const tagTAVID* owner, uint32_t type, const char* name,
                          const void* value, uint32_t size, uint32_t* version, char* error) {
  return RunOn("Srv_WriteProperty", tav, version, error, [&] {
    tav->now.properties[{type, *owner, name}].assign(static_cast<const char*>(value), size);
  });
}

// ---- Binders ----

int32_t Srv_CreateBinder(tagSRVTAV* tav, const char* query, uint32_t pageCount,
                         const char* const* descriptions, SrvPageEventProc proc, void* user,
                         tagSRVPAGE** pages, tagSRVBINDER** binder, uint32_t* version, char* error) {
  return RunOn("Srv_CreateBinder", tav, version, error, [&] {
    auto made = std::make_unique<tagSRVBINDER>();
    made->tav = tav;
    made->query = query;
    made->proc = proc;
    made->user = user;
    for (uint32_t i = 0; i < pageCount; ++i) pages[i] = AddPage(made.get(), descriptions[i]);
    *binder = tav->binders.emplace_back(std::move(made)).get();
  });
}
void Srv_DestroyBinder(tagSRVBINDER* binder) {
  ++script.calls["Srv_DestroyBinder"];
  if (binder->isAsync) return;  // refused while its query runs
  auto& binders = binder->tav->binders;
  binders.erase(
      std::find_if(binders.begin(), binders.end(), [&](const auto& b) { return b.get() == binder; }));
}
int32_t Srv_ChangeQuery(tagSRVBINDER* binder, const char* query, TavQueryProc proc, void* user,
                        uint32_t* version, char* error) {
  return Srv_ChangeQueryEx(binder, query, 0, proc, user, version, error);
}
int32_t Srv_ChangeQueryEx(tagSRVBINDER* binder, const char* query, uint32_t, TavQueryProc proc, void* user,
                          uint32_t* version, char* error) {
  return RunOn("Srv_ChangeQueryEx", binder->tav, version, error, [&] {
    if (proc && (proc(user, TAV_QUERY_WORKING, 0) == -1 || proc(user, TAV_QUERY_DONE, 1) != 0)) {
      throw Failure{TAV_FAILED, "Current operation has been canceled."};
    }
    SetQuery(binder, query);
  });
}
int32_t Srv_EnumQueryMap(tagSRVBINDER* binder, TavQueryMapProc proc, void* user, uint32_t* version,
                         char* error) {
  return RunOn("Srv_EnumQueryMap", binder->tav, version, error,
               [&] { proc(user, 1, 0, binder->query.c_str(), 3); });
}
int32_t Srv_BeginAsyncQuery(tagSRVBINDER* binder, const char* query, TavQueryProc proc, void* user,
                            uint32_t* version, char* error) {
  return Srv_BeginAsyncQueryEx(binder, query, 0, proc, user, version, error);
}
int32_t Srv_BeginAsyncQueryEx(tagSRVBINDER* binder, const char* query, uint32_t, TavQueryProc proc,
                              void* user, uint32_t* version, char* error) {
  return RunOn("Srv_BeginAsyncQueryEx", binder->tav, version, error, [&] {
    binder->isAsync = true;
    binder->progress = proc;
    binder->progressUser = user;
    binder->asyncQuery = query;
    if (proc) proc(user, TAV_QUERY_DONE, 1);
  });
}
int32_t Srv_UpdateAsyncQuery(tagSRVBINDER* binder, const char* query, uint32_t* version, char* error) {
  return RunOn("Srv_UpdateAsyncQuery", binder->tav, version, error, [&] {
    binder->asyncQuery = query;
    if (binder->progress) binder->progress(binder->progressUser, TAV_QUERY_DONE, 1);
  });
}
int32_t Srv_EndAsyncQuery(tagSRVBINDER* binder, int32_t cancel, uint32_t* version, char* error) {
  return RunOn("Srv_EndAsyncQuery", binder->tav, version, error, [&] {
    if (!binder->isAsync) throw Failure{TAV_FAILED, "There is no query."};
    binder->isAsync = false;
    if (!cancel) SetQuery(binder, binder->asyncQuery);
  });
}

// ---- Pages ----

int32_t Srv_AddPage(tagSRVBINDER* binder, const char* description, tagSRVPAGE** page, uint32_t* version,
                    char* error) {
  return RunOn("Srv_AddPage", binder->tav, version, error, [&] { *page = AddPage(binder, description); });
}
int32_t Srv_ChangePage(tagSRVPAGE* page, const char* description, uint32_t* version, char* error) {
  return RunOn("Srv_ChangePage", TavOf(page), version, error, [&] {
    page->description = description;
    FillView(*page);
  });
}
int32_t Srv_RemovePage(tagSRVPAGE* page, uint32_t* version, char* error) {
  return RunOn("Srv_RemovePage", TavOf(page), version, error, [&] {
    auto& pages = page->binder->pages;
    const auto found =
        std::find_if(pages.begin(), pages.end(), [&](const auto& p) { return p.get() == page; });
    pages.erase(found);
  });
}
int32_t Srv_GetPageDescription(tagSRVPAGE*, char*, uint32_t, uint32_t*, char*) {
  return 0;
}
int32_t Srv_FindLocation(tagSRVPAGE* page, uint32_t, uint32_t ordinal, uint32_t* index, int32_t* flag,
                         uint32_t* version, char* error) {
  return RunOn("Srv_FindLocation", TavOf(page), version, error,
               [&] { Search(page, IdAt(page, ordinal - 1), index, flag); });
}
int32_t Srv_GetRecordID(tagSRVPAGE* page, uint32_t index, tagTAVID* id, uint32_t* version, char* error) {
  return RunOn("Srv_GetRecordID", TavOf(page), version, error, [&] { *id = IdAt(page, index); });
}
int32_t Srv_FindRecordByID(tagSRVPAGE* page, const tagTAVID* id, uint32_t* index, int32_t* flag,
                           uint32_t* version, char* error) {
  return RunOn("Srv_FindRecordByID", TavOf(page), version, error, [&] { Search(page, *id, index, flag); });
}
int32_t Srv_MapRecord(tagSRVPAGE* page, uint32_t index, tagSRVPAGE* other, uint32_t* otherIndex,
                      int32_t* flag, uint32_t* version, char* error) {
  return RunOn("Srv_MapRecord", TavOf(page), version, error,
               [&] { Search(other, IdAt(page, index), otherIndex, flag); });
}
int32_t Srv_AddChildren(tagSRVPAGE* page, uint32_t, uint32_t, uint32_t* version, char* error) {
  return RunOn("Srv_AddChildren", TavOf(page), version, error, [] {});
}
int32_t Srv_RemoveChildren(tagSRVPAGE* page, uint32_t, uint32_t* version, char* error) {
  return RunOn("Srv_RemoveChildren", TavOf(page), version, error, [] {});
}
int32_t Srv_TagChildren(tagSRVPAGE* page, uint32_t, int32_t, uint32_t* version, char* error) {
  return RunOn("Srv_TagChildren", TavOf(page), version, error, [] {});
}
int32_t Srv_TagRecord(tagSRVPAGE* page, int32_t tag, uint32_t first, uint32_t count, uint32_t* version,
                      char* error) {
  return RunOn("Srv_TagRecord", TavOf(page), version, error, [&] {
    for (uint32_t i = first; i < page->view.size() && i - first < count; ++i) {
      if (tag) page->tagged.insert(page->view[i]);
      if (!tag) page->tagged.erase(page->view[i]);
    }
  });
}
int32_t Srv_ReadPageRecords(tagSRVPAGE* page, uint32_t first, uint32_t count, uint32_t,
                            SrvRecordTextProc proc, void* user, uint32_t* version, char* error) {
  return RunOn("Srv_ReadPageRecords", TavOf(page), version, error, [&] {
    IdAt(page, first);
    for (uint32_t i = first; i < page->view.size() && i - first < count; ++i) {
      const tagTAVID id = page->view[i];
      const std::string text = Render(*page, i);
      const size_t half = text.size() / 2;  // in two pieces
      if (!proc(user, &id, text.data(), static_cast<uint32_t>(half)) ||
          !proc(user, &id, text.data() + half, static_cast<uint32_t>(text.size() - half))) {
        throw Failure{TAV_FAILED, "Current operation has been canceled."};
      }
    }
  });
}
int32_t Srv_LockPageRecords(tagSRVPAGE* page, uint32_t, uint32_t, uint32_t* version, char* error) {
  return RunOn("Srv_LockPageRecords", TavOf(page), version, error, [] {});
}
int32_t Srv_GetCount(tagSRVPAGE* page, tagTAVCOUNT* count, uint32_t* version, char* error) {
  return RunOn("Srv_GetCount", TavOf(page), version, error, [&] {
    count->view = static_cast<uint32_t>(page->view.size());
    count->tagged = static_cast<uint32_t>(page->tagged.size());
  });
}
int32_t Srv_GetLocation(tagSRVPAGE* page, uint32_t index, tagTAVLOCATION* location, uint32_t* version,
                        char* error) {
  return RunOn("Srv_GetLocation", TavOf(page), version, error,
               [&] { location->hit = IdAt(page, index).serial; });
}
int32_t Srv_EnumParents(tagSRVPAGE* page, const tagTAVID* id, TavParentProc proc, void* user,
                        uint32_t* version, char* error) {
  return RunOn("Srv_EnumParents", TavOf(page), version, error, [&] { proc(user, id, id, "Parent", 6); });
}
int32_t Srv_GetPagePartition(tagSRVPAGE* page, tagTAVID* partition, uint32_t* version, char* error) {
  return RunOn("Srv_GetPagePartition", TavOf(page), version, error, [&] { *partition = {}; });
}
int32_t Srv_GetPagePartitionRange(tagSRVPAGE* page, const tagTAVID*, uint32_t* first, uint32_t* count,
                                  uint32_t* version, char* error) {
  return RunOn("Srv_GetPagePartitionRange", TavOf(page), version, error, [&] { *first = *count = 0; });
}

// ---- Records ----

static tagSRVRECORD* OpenRecord(tagSRVTAV* tav, tagSRVPAGE* page, bool isNew, const tagTAVID& after,
                                const tagTAVID& id) {
  auto* record = new tagSRVRECORD;
  record->tav = tav;
  record->page = page;
  record->isNew = isNew;
  record->after = after;
  record->id = id;
  tav->records.insert(record);
  return record;
}
int32_t Srv_CreateRecord(tagSRVTAV* tav, tagSRVPAGE* page, const tagTAVID* after, const tagTAVID* wanted,
                         uint32_t* index, tagSRVRECORD** record, uint32_t* version, char* error) {
  return RunOn("Srv_CreateRecord", tav, version, error, [&] {
    if (FindRecord(tav, *wanted) != tav->now.records.end()) throw Failure{TAV_EXISTS, "The ID is taken."};
    *index = 0;
    *record = OpenRecord(tav, page, true, *after, *wanted);
  });
}
int32_t Srv_DestroyRecord(tagSRVTAV* tav, tagSRVPAGE* page, const tagTAVID* id, uint32_t* version,
                          char* error) {
  return RunOn("Srv_DestroyRecord", tav, version, error, [&] {
    const auto record = FindRecord(tav, *id);
    if (record == tav->now.records.end()) Missing();
    const tagTAVID gone = *id;
    tav->now.records.erase(record);
    RecordChanged(tav, page, gone);
  });
}
int32_t Srv_OpenRecord(tagSRVTAV* tav, tagSRVPAGE* page, const tagTAVID* id, tagSRVRECORD** record,
                       uint32_t* version, char* error) {
  return RunOn("Srv_OpenRecord", tav, version, error, [&] {
    if (FindRecord(tav, *id) == tav->now.records.end()) Missing();
    *record = OpenRecord(tav, page, false, {}, *id);
  });
}
int32_t Srv_CloseRecord(tagSRVRECORD* record, const tagTAVID* level, tagTAVID* id, int32_t keep,
                        char* error) {
  const std::unique_ptr<tagSRVRECORD> closed(record);
  tagSRVTAV* tav = record->tav;
  tav->records.erase(record);
  return Run("Srv_CloseRecord", error, [&] {
    if (!keep || record->hasFailed) return;
    auto& records = tav->now.records;
    if (record->isNew) {
      const tagTAVID wanted = *id != tagTAVID{} ? *id : record->id;
      record->id = wanted != tagTAVID{} && FindRecord(tav, wanted) == records.end() ? wanted : tav->NewId();
      auto place = FindRecord(tav, record->after);
      if (place != records.end()) ++place;
      records.insert(place, {record->id, *level, record->text});
    } else {
      Record& old = *FindRecord(tav, record->id);
      old = {old.id, *level, record->text, old.version + 1};
    }
    *id = record->id;
    RecordChanged(tav, record->page, record->id);
  });
}
int32_t Srv_WriteRecord(tagSRVRECORD* record, const void* bytes, uint32_t count, uint32_t* version,
                        char* error) {
  const int32_t result = RunOn("Srv_WriteRecord", record->tav, version, error,
                               [&] { record->text.append(static_cast<const char*>(bytes), count); });
  record->hasFailed |= result != 0;
  return result;
}
int32_t Srv_GetRecordVersion(tagSRVPAGE* page, const tagTAVID* id, uint32_t* recordVersion, uint32_t* version,
                             char* error) {
  return RunOn("Srv_GetRecordVersion", TavOf(page), version, error, [&] {
    const auto record = FindRecord(TavOf(page), *id);
    if (record == TavOf(page)->now.records.end()) Missing();
    *recordVersion = record->version;
  });
}
int32_t Srv_LogRecord(tagSRVTAV* tav, uint32_t, const tagTAVID*, uint32_t* version, char* error) {
  return RunOn("Srv_LogRecord", tav, version, error, [] {});
}
int32_t Srv_LogPageRecords(tagSRVPAGE* page, uint32_t, uint32_t, uint32_t, uint32_t* version, char* error) {
  return RunOn("Srv_LogPageRecords", TavOf(page), version, error, [] {});
}
