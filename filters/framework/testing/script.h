// What a test and the scripted tools share.
#pragma once

struct Script {
  int calls = 0;               // of all tools
  int failingCall = 0;         // counted from 1
  int started = 0, alive = 0;  // filters
};
