// A logging library without Term.
#include "journal.h"

extern "C" {
int GetDLLVersion(unsigned) {
  return 1;
}
int Init(unsigned, const char*, unsigned) {
  return note("Init without Term");
}
int Error2(unsigned, unsigned, unsigned, const char* text) {
  return note(text);
}
}
