// Lets a test make the scripted tools fail and check how many times they were called.
#pragma once

struct Script {
  int calls = 0;               // number of calls to all scripted tools
  int failingCall = 0;         // number of the call that fails, counted from 1; 0 if none fails
  int started = 0, alive = 0;  // number of filters that have started and that currently exist
};
