// Data that the tests and the scripted tools share.
#pragma once

struct Script {
  int calls = 0;               // number of calls to all tools
  int failingCall = 0;         // this call fails; counted from 1
  int started = 0, alive = 0;  // number of filters
};
