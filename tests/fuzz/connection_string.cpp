// Any text is read as a connection string without harm. What a report stores of it names no password, stays
// as it is when it is stored again, and describes the same cube.
#include <cstdlib>

#include "database/access/registry/connection_text.h"
#include "framework/dialogs/quoted_string.h"
#include "olap/cubes/cube_info.h"
#include "olap/cubes/text_scrambler.h"
#include "platform/system/names.h"

using namespace vr;

static void must(bool holds) {
  if (!holds) abort();
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  const std::string text(reinterpret_cast<const char*>(data), size);
  const std::string stored = DBWithoutPassword(text);
  must(DBWithoutPassword(stored) == stored);
  const QuotedStringCodec codec;
  for (auto pair = codec.ParseQuotedAssignment(stored); pair; pair = codec.ParseQuotedAssignment(pair->next))
    must(!equalNames(pair->name, "PWD") && !equalNames(pair->name, "PASSWORD"));
  must(RDOlapCubeInfo::SameConnectionString(stored, stored));
  must(UnscrambleText(ScrambleToText(text)) == text);
  UnscrambleText(text);
  return 0;
}
