// This library contains no tools. When it is loaded, it creates a file in the current folder, so that a test
// can detect this.
#include <cstdio>

__attribute__((constructor)) static void LeaveMark() {
  if (FILE* mark = fopen("loaded", "w")) fclose(mark);
}
