// An engine for the manager's tests, which keeps all data in memory. It counts the calls, and tests can make
// any of its functions fail. The text that it returns for a record also depends on the record's heading and
// the query, so that tests notice outdated data.
#pragma once

#include <map>
#include <set>
#include <string>

#include "engine/engine_interface.h"

struct Script {
  std::map<std::string, int> calls;             // by function name
  std::map<std::string, int32_t> failingCalls;  // functions whose next call fails, with their result code and
                                                // `failureText`
  std::string failureText = "Server says 100%1.";
  std::set<const void*> handles;  // all open handles
  uint32_t rights = 0xFFFFFFFF;   // for infobases that are opened from now on
  tagTAVOPENOPTIONSA openOptions = {};
  std::string locator;

  int TakeCallCount(const std::string& name) {
    const int count = calls[name];
    calls[name] = 0;
    return count;
  }
};

using GetScriptProc = Script* (*)();
// Returns the current text of a record in a page, without using any cache.
using RenderProc = std::string (*)(tagSRVPAGE* page, uint32_t index);
