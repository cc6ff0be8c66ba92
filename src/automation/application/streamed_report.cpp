#include "automation/application/streamed_report.h"

#include "framework/document/final_folder.h"
#include "platform/storage/storage.h"
#include "platform/system/file.h"
#include "platform/system/private_folder.h"
#include "report/document/report_tree.h"

namespace vr {
namespace {

constexpr uint32_t kBlock = 32768;

// A short read is not the end: some streams answer what has arrived.
bool copyStream(IStream& from, CFile& to) {
  std::vector<char> block(kBlock);
  for (;;) {
    uint32_t got = 0;
    if (failed(from.Read(block.data(), kBlock, &got))) return false;
    if (!got) return true;
    to.Write(block.data(), std::min(got, kBlock));
  }
}

bool writeAll(IStream& to, const char* bytes, size_t count) {
  while (count) {
    uint32_t done = 0;
    if (failed(to.Write(bytes, uint32_t(count), &done)) || !done || done > count) return false;
    bytes += done;
    count -= done;
  }
  return true;
}

bool copyFileTo(const std::string& path, IStream& to) {
  CFile file(path, CFile::modeRead | CFile::shareDenyNone);
  std::vector<char> block(kBlock);
  while (const size_t got = file.Read(block.data(), kBlock))
    if (!writeAll(to, block.data(), got)) return false;
  return true;
}

}  // namespace

Status LoadFromStream(RDReportDocument& report, IStream& stream, const PrivateFolder& folder) {
  constexpr uint32_t kMode = STGM_READWRITE | STGM_SHARE_EXCLUSIVE | STGM_DELETEONRELEASE;
  const std::string path = folder / "report.rpt";
  try {
    CFile file(path, CFile::modeCreate | CFile::modeWrite | CFile::shareExclusive);
    if (!copyStream(stream, file)) return E_FAIL;
    file.Close();
  } catch (const CFileException&) {
    return E_FAIL;
  }
  ComPtr<IStorage> storage;
  if (const HRESULT h = StgOpenStorage(path, kMode, storage); failed(h)) return h;
  return report.OnOpenEmbedding(std::move(storage));
}

HRESULT SaveToStream(RDReportDocument& report, IStream& stream, bool clearModified) {
  const PrivateFolder folder;
  const std::string path = folder / "report.rpt";
  bool written = false;
  const ErrorCode failure = guarded([&]() -> ErrorCode {
    // Nobody knows where the host will put the report. It may well lie beside the same files as this one.
    const QMFinalFolder delivered(folderOf(report.GetPathName()));
    // Data go along only if the report saves them anyway.
    if (auto e = report.SaveToFile(path, /*withData=*/false)) return e;
    written = copyFileTo(path, stream);
    return 0;
  });
  if (failure || !written) return E_FAIL;
  if (clearModified) forEachReport(report, [](RDReportDocument& each) { each.SetModified(false); });
  return S_OK;
}

}  // namespace vr
