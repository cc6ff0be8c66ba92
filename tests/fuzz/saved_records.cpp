// Damaged saved records are refused or read without harm, and those that were read can be saved. The input is
// the format, then a list of changes to a small set: 1 byte which part, 2 bytes where, 1 byte what. Its parts
// are the header, and the streams as they are before they are deflated.
#include "../report/saved/saved_report.h"
#include "framework/files/deflate.h"

using namespace vr;
using namespace vr::sample;

namespace {

// Each stream is one zlib stream: the set has one page, and its memos count only where it is whole.
File goodFile(uint16_t format) {
  Report report;
  report.addFinished(format == OlderFormat ? kFull : kWithFormulas, 12, byNameAndAmount());
  return report.saveSets(format, Saving::Copy);
}

void changeAt(std::string& bytes, const uint8_t* change) {
  bytes[size_t(change[1] << 8 | change[2]) % bytes.size()] = char(change[3]);
}

// The header is told the new length: it has the old one as a big-endian number, which is small and rare.
void changeStream(File& file, const std::string& name, const uint8_t* change) {
  QMOleStreamFile stream;
  must(stream.OpenStream(*file.storage, name, CFile::modeReadWrite | CFile::shareExclusive));
  uint64_t oldLength, newLength;
  must(stream.GetLength(oldLength));
  QMMemFile plain;
  must(QMDeflateCopier().Decompress(&stream, 0, oldLength, plain, UINT32_MAX));
  std::string bytes = plain.Detach();
  changeAt(bytes, change);
  const size_t size = bytes.size();
  plain.Attach(std::move(bytes));
  must(stream.SetLength(0));
  must(stream.SeekToBegin());
  must(QMDeflateCopier().Compress(&plain, 0, size, stream, newLength));
  auto stored = [](uint64_t n) {
    return std::string{0, 0, char(n >> 8), char(n)};
  };
  for (size_t at = 0; (at = file.header.find(stored(oldLength), at)) != std::string::npos; at += 4)
    file.header.replace(at, 4, stored(newLength));
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const File good[] = {goodFile(CurrentFormat), goodFile(OlderFormat)};
  if (!size) return 0;
  File file = good[data[0] & 1].copy();
  const std::vector<std::string> streams = file.streams();
  for (size_t i = 1; i + 4 <= size && i < 100; i += 4)
    if (const size_t part = data[i] % (streams.size() + 1); part < streams.size())
      changeStream(file, streams[part], data + i);
    else
      changeAt(file.header, data + i);

  Report report;
  if (report.open(file)) return 0;
  SRSavedRecords& set = *report.sets[0];
  DSRecordStore record;
  for (uint32_t i = 0; i < 20; ++i)
    if (!set.ReadRecord(i, record))
      for (DSMemoValueBuffer& memo : record.memos) static_cast<void>(memo.Load());
  SlotOrder slots;
  static_cast<void>(set.SortPage(0, slots));

  File saved{{}, nullptr, data[0] & 2 ? OlderFormat : CurrentFormat};
  saved.storage = newStorage();
  SaveScope scope;
  static_cast<void>(report.saveInto(saved, scope));
  return 0;
}
