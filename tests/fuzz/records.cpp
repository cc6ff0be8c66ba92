// Any bytes are read as records without harm: by a loader that walks every record, and by a form.
#include <cstdlib>

#include "framework/files/memory_file.h"
#include "framework/objects/record_form.h"
#include "platform/base/text.h"

using namespace vr;

namespace {

// What a record holds is told by its tag.
ErrorCode walk(QMTSLVStream& stream, size_t fileLength, int depth) {
  // Takes the tag three bits at a time from the low end, and each group picks a reading step. Tag
  // 10 is binary 001 010: it reads a rectangle (2), then a string (1), and stops when nothing is
  // left.
  uint16_t tag, version;
  uint32_t length;
  if (auto e = stream.ReadRecordHeader(tag, version, length)) return e;
  if (length > fileLength) abort();
  std::string text;
  Rect rect;
  double real;
  for (int fields = tag; fields; fields >>= 3) {
    ErrorCode e;
    switch (fields & 7) {
      case 1: e = stream.ReadString(text); break;
      case 2: e = stream.ReadCompactRect(rect); break;
      case 3: e = stream.ReadDouble(real); break;
      case 4: e = stream.SkipBytes(version % 64); break;
      // The search may well find nothing. That error is let through below, while others end the
      // walk.
      case 5: e = stream.FindRecord(1, version, 2, length); break;
      case 6: e = stream.Flush(); break;
      // The depth bounds the recursion: at 0 a nested record is no longer entered and the step
      // counts as done.
      case 7: e = depth ? walk(stream, fileLength, depth - 1) : 0; break;
    }
    // This stands before the error check, so what a failed step left in the text is tested too.
    if (!isValidText(text) || text.find('\0') != text.npos) abort();
    if (e && e != error::recordNotFound) return e;
  }
  return stream.EndReadRecord();
}

struct Item {
  int32_t number = 0;
  std::optional<std::string> text;
};
constexpr Step<Item> kItemSteps[] = {field<&Item::number>(As::Double),
                                     field<&Item::text>(As::Text, {.group = 1})};
constexpr RecordForm<Item> kItemForm{2, 0x700, 1, kItemSteps};

struct Whole {
  QMArray<Item> items;
  QMStringArray names;
};
// The form of the items is a template argument here, so it has to be a constant that is declared
// earlier.
constexpr Step<Whole> kWholeSteps[] = {list<&Whole::items, kItemForm>(As::Compact),
                                       valueList<&Whole::names, As::Text>(As::DWord, {.since = 0x700})};
constexpr RecordForm<Whole> kWholeForm{1, 0x700, 4, kWholeSteps};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  QMMemFile file(std::string(reinterpret_cast<const char*>(data), size));
  QMTSLVStream stream(&file, 0x700);
  while (!walk(stream, size, 20)) continue;

  // Both transfers fill this one object, so the archive is read into what the records left there.
  Whole whole;
  // The walk stops wherever its first error occurred, so the form needs the stream set back to the
  // start.
  if (stream.Rewind()) abort();
  FieldSink records(stream, false);
  static_cast<void>(Transfer(records, whole, kWholeForm));

  // The archive reads the file itself and not the stream, so here the file is set back.
  if (file.SeekToBegin()) abort();
  QMArchive archive(file, CArchive::load);
  FieldSink fields(archive);
  static_cast<void>(Transfer(fields, whole, kWholeForm));
  return 0;
}
