// Any bytes are read as a summary without harm. It can be changed and saved, and then reads as it was saved.
#include <cstdlib>

#include "framework/document/summary_info.h"
#include "platform/ole/stored_object.h"

using namespace vr;

static void must(bool holds) {
  if (!holds) abort();
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  ComPtr<IStorage> storage;
  must(StgCreateInMemory(storage) == S_OK);
  must(writeStream(*storage, SummaryInfo::kStreamName, {reinterpret_cast<const char*>(data), size}) == S_OK);
  SummaryInfo summary, again;
  summary.ReadFromStorage(*storage);
  summary.GetCreateTime();
  summary.GetCreateTimeText();
  summary.SetTitle("Größe Πωλήσεις");
  summary.RecordSave();
  must(summary.WriteToStorage(*storage) && again.ReadFromStorage(*storage));
  must(again.GetTitle() == "Größe Πωλήσεις");
  must(again.GetAuthor() == summary.GetAuthor() && again.GetThumbnail() == summary.GetThumbnail());
  return 0;
}
