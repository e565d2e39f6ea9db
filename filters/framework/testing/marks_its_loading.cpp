// A library that is no tool library, and that leaves a file in the working folder when it is loaded.
#include <cstdio>

__attribute__((constructor)) static void LeaveMark() {
  if (FILE* mark = fopen("loaded", "w")) fclose(mark);
}
