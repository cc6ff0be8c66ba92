// A logging library that takes finished texts. It refuses to start without the init flag.
#include "journal.h"

extern "C" {
int GetDLLVersion(unsigned) {
  return 1;
}
int Init(unsigned initFlag, const char* modulePath, unsigned) {
  return initFlag && note(std::string("Init ") + modulePath);
}
int Error2(unsigned type, unsigned category, unsigned id, const char* text) {
  return noteEvent("Error2", type, category, id, std::string(" ") + text);
}
int Audit2(unsigned type, unsigned category, unsigned id, const char* text) {
  return noteEvent("Audit2", type, category, id, std::string(" ") + text);
}
int Term() {
  return note("Term");
}
}
