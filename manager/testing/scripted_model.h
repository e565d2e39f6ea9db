// The data that the scripted server keeps in memory, and the function that wraps all its exported functions.
#pragma once

#include <algorithm>
#include <cstring>
#include <functional>
#include <memory>
#include <vector>

#include "scripted_server.h"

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

// The saved data of an infobase.
struct Content {
  uint32_t version = 1;
  uint32_t lastId = 100;
  std::map<uint32_t, std::vector<Item>> items;  // by kind; levels are sorted by depth
  std::map<ObjectKey, std::pair<tagTAVID, std::string>> objects;
  std::map<PropertyKey, std::string> properties;
  std::vector<Record> records;
  tagTAVID partition = {};
};

struct Failure {
  int32_t code;
  std::string text;
};

extern Script& script;

struct Handle {
  Handle() { script.handles.insert(this); }
  ~Handle() { script.handles.erase(this); }
  Handle(const Handle&) = delete;
};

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
  bool isCanceled = false;  // by the client's progress function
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
  tagTAVID predecessor, id;
  std::string text;
  bool hasFailed = false;
};

struct tagSRVTAV : Handle {
  tagSRVSESSION* session;
  std::string path;
  Content current;
  std::vector<std::unique_ptr<tagSRVBINDER>> binders;
  std::set<tagSRVOBJECT*> objects;
  std::set<tagSRVRECORD*> records;

  ~tagSRVTAV() {
    for (auto* object : objects) delete object;
    for (auto* record : records) delete record;
  }
  tagTAVID NewId() { return {++current.lastId, 0, 7, 9}; }
};

// Runs the body of an exported function. Counts the call, fails if the test has requested it, and converts
// exceptions to a result code and a message.
inline int32_t Run(const char* name, char* error, const std::function<void()>& work) {
  ++script.calls[name];
  try {
    if (const auto fail = script.failingCalls.find(name); fail != script.failingCalls.end()) {
      const int32_t code = fail->second;
      script.failingCalls.erase(fail);
      throw Failure{code, script.failureText};
    }
    work();
    return TAV_OK;
  } catch (const Failure& failure) {
    strncpy(error, failure.text.c_str(), SRV_ERROR_SIZE - 1);
    error[SRV_ERROR_SIZE - 1] = 0;
    return failure.code;
  }
}

inline int32_t RunOnInfobase(const char* name, const tagSRVTAV* tav, uint32_t* version, char* error,
                             const std::function<void()>& work) {
  return Run(name, error, [&] {
    work();
    if (version) *version = tav->current.version;
  });
}

[[noreturn]] inline void ThrowNotFound() {
  throw Failure{TAV_NOT_FOUND, "There is no such item."};
}
[[noreturn]] inline void ThrowEndOfData() {
  throw Failure{TAV_END_OF_DATA, "End of data."};
}

inline std::string ToLower(std::string text) {
  for (char& c : text) c = static_cast<char>(c >= 'A' && c <= 'Z' ? c + 32 : c);
  return text;
}

inline tagSRVTAV* GetInfobase(const tagSRVPAGE* page) {
  return page->binder->tav;
}
