// An xBase access library that lists the tags of a new table in its index file, and can do nothing else.
#include <cstdio>
#include <cstring>
#include <fstream>
#include <string>

#include "database/dictionary/files/xbase_access_api.h"

using namespace vr;

extern "C" {

int32_t XDBInitXbase(int32_t) {
  return 0;
}
int32_t XDBTermXbase(int32_t) {
  return 0;
}
int32_t XDBGetMsgFromResource(int32_t result, char* message) {
  std::snprintf(message, 512, "result %d", result);
  return 0;
}

int32_t XDBCreateTableNIndex(const char* path, int32_t, const DictFileField* const*, int32_t,
                             int32_t tagCount, const DictFileTag* const* tags, int32_t) {
  std::ofstream index(std::string(path, std::strlen(path) - 4) + ".mdx");
  for (int32_t i = 0; i < tagCount; ++i) {
    index << tags[i]->name << ' ' << tags[i]->keyWidth;
    for (int32_t k = 0; k < tags[i]->fieldCount; ++k) index << ' ' << tags[i]->fields[k]->name;
    index << '\n';
  }
  return 0;
}
}
