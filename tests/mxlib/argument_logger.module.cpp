// A logging library that takes the arguments of errors, and no audits. It fails to end.
#include "journal.h"

extern "C" {
int GetDLLVersion(unsigned) {
  return 1;
}
int Init(unsigned, const char*, unsigned) {
  return 1;
}
int Error(unsigned type, unsigned category, unsigned id, unsigned count, const char* const* arguments) {
  return noteEvent("Error", type, category, id, listOf(count, arguments));
}
int Term() {
  return 0;
}
}
