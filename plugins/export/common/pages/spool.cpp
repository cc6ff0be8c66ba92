/*
 * Keeps bytes in memory until they reach a limit, then moves them to a temporary file, and copies
 * any range of them to an output later. File errors leave as ExportFailure.
 */
#include "plugins/export/common/pages/spool.h"

#include <algorithm>

#include "plugins/export/common/failure.h"

namespace vr {
namespace {

template <class Work>
void onFile(Work work) {
  try {
    work();
  } catch (const CFileException& failure) {
    throw ExportFailure(failure.cause == CFileException::diskFull ? kExportDiskFull : kExportFailed);
  }
}

}  // namespace

void Spool::flush() {
  onFile([&] {
    if (!file_) {
      file_.emplace().CreateTempFile("exp");
      removeFile(file_->GetFilePath());  // A file without a name goes with the program, however that ends.
      file_->SetFilePath({});
    }
    file_->Write(waiting_.data(), waiting_.size());
  });
  written_ += waiting_.size();
  waiting_.clear();
}

void Spool::copyTo(FormatOutput& output, uint64_t from, uint64_t to) {
  // Without a file nothing has been flushed, so offsets into the spool are offsets into the
  // string.
  if (!file_) return output.write(std::string_view(waiting_).substr(from, to - from));
  // From here on the whole range can be read from the file alone.
  if (!waiting_.empty()) flush();
  std::string block;
  onFile([&] { file_->Seek(int64_t(from), CFile::begin); });
  for (; from < to; from += block.size()) {
    block.resize(std::min<uint64_t>(to - from, kMostInMemory));
    onFile([&] { block.resize(file_->Read(block.data(), block.size())); });
    // An empty read before the end of the range would never advance the loop.
    if (block.empty()) throw ExportFailure(kExportFailed);
    output.write(block);
  }
  onFile([&] { file_->Seek(0, CFile::end); });  // where the next flush writes
}

}  // namespace vr
