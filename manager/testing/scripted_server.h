// An engine in memory, for tests of the manager. It counts its calls, fails when it is told to, and writes
// what it knows of a record into its text, so that a test sees at once what is out of date.
#pragma once

#include <map>
#include <set>
#include <string>

#include "engine/srv.h"

struct Script {
  std::map<std::string, int> calls;             // by the name of the entry point
  std::map<std::string, int32_t> failingCalls;  // the next call fails with this code and with `failure`
  std::string failureText = "Server says 100%1.";
  std::set<const void*> handles;  // that are open
  uint32_t rights = 0xFFFFFFFF;   // of infobases that are opened from now on
  tagTAVOPENOPTIONSA openOptions = {};
  std::string locator;

  int TakeCallCount(const std::string& name) {
    const int count = calls[name];
    calls[name] = 0;
    return count;
  }
};

using GetScriptProc = Script* (*)();
// What a page has to say about one of its records, without any cache.
using RenderProc = std::string (*)(tagSRVPAGE* page, uint32_t index);
