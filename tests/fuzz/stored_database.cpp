// Any bytes are refused as a stored database or read without harm. What was read can be written, unless a
// text has outgrown its record, and comes back the same from then on.
#include <cstdlib>

#include "../database/definition/stored_samples.h"
#include "framework/options/options_store.h"

using namespace vr;
using namespace vr::sample;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  GetDatabaseOptions().morePrintEngineErrorMessages = false;
  std::unique_ptr<DBOpenedDatabase> database;
  if (readDefinition({reinterpret_cast<const char*>(data), size}, database)) return 0;
  for (const DBLinkRecord& link : database->Connection().links)
    if (link.ToFields().size() > link.fromFields.size()) abort();

  std::string streams[3];
  for (std::string& bytes : streams) {
    if (writeDefinition(*database, bytes)) return 0;
    if (readDefinition(bytes, database)) abort();
  }
  if (streams[1] != streams[2]) abort();
  return 0;
}
