#include "output/export/job/output_files.h"

#include <algorithm>
#include <filesystem>

#include "framework/base/error.h"

namespace vr {
namespace {

constexpr uint32_t kReserved = 0;  // for a destination's open, close and abandon (export_api.h)

// "orders.csv: Disk full."
ErrorCode notWritten(const std::string& path, ErrorCode failure) {
  return failure ? QMSetError(failure, 0, path) : failure;
}
ErrorCode notWritten(const std::string& path, int osError) {
  return osError ? notWritten(path, QMErrorFromFileCause(CFileException::causeOf(osError))) : ErrorCode();
}

int32_t exportCodeOf(ErrorCode failure) {
  if (!failure) return kExportDone;
  if (failure == error::diskFull) return kExportDiskFull;
  return failure == error::memoryFull ? kExportNoMemory : kExportFailed;
}

}  // namespace

ExportOutput::ExportOutput(const ExportFileList* list, ExportDestinationDll& library,
                           ExportHandle destination, const ExportDestinationIO* io)
    : library_(library), destination_(destination), io_(io ? wholeRecord(*io) : ExportDestinationIO()) {
  AddFiles(list);
}

void ExportOutput::AddFiles(const ExportFileList* list) {
  for (size_t i = files_.size(); list && i < list->count; ++i) {
    File& file = files_.emplace_back();
    const ExportFileInfo info = wholeRecord(*list->files[i]);
    if (info.writtenByLibrary) {
      file.writer = Writer::Library;
      file.path = info.fileName ? info.fileName : "";
    } else if (io_.open) {
      file.writer = Writer::Destination;
    } else {
      file.isPlaced = i < io_.count && io_.fileNames[i];
      file.path = file.isPlaced ? io_.fileNames[i] : privateFolder() / std::to_string(i + 1);
    }
  }
}

const PrivateFolder& ExportOutput::privateFolder() {
  if (!folder_) folder_.emplace(GetTargetFolder());
  return *folder_;
}

// The private folder's own name would tell the user nothing, so an error names the folder around it.
std::string ExportOutput::placeOfPrivateFolder() const {
  return std::filesystem::path(folder_->path).parent_path();
}

std::string ExportOutput::GetTargetFolder() const {
  const auto placed = std::ranges::find(files_, true, &File::isPlaced);
  return placed == files_.end() ? "" : std::filesystem::absolute(placed->path).parent_path().string();
}

ExportOutput::~ExportOutput() {
  Abandon();
}

ErrorCode ExportOutput::Open() {
  for (File& file : files_)
    if (auto e = open(file)) return e;
  return 0;
}

ErrorCode ExportOutput::open(File& file) {
  if (file.writer == Writer::Library) return 0;
  if (file.writer == Writer::Destination) {
    int32_t answer = kExportMissing;
    if (auto e = library_.Run([&] { answer = io_.open(destination_, kReserved); })) return e;
    if (auto e = ExportDll::ToError(answer, library_.GetErrorText(destination_))) return e;
  } else if (file.isPlaced) {
    file.whole = std::make_unique<WholeFile>();
    if (auto e = notWritten(file.path, file.whole->create(file.path))) return e;
  } else {
    file.file = std::make_unique<QMFile>();
    constexpr uint32_t kFlags = CFile::modeCreate | CFile::modeReadWrite | CFile::shareDenyNone;
    if (auto e = file.file->Open(file.path, kFlags)) return e;
  }
  file.isOpen = true;
  return 0;
}

// ---- Writing

int32_t ExportOutput::remembered(ErrorCode failure) {
  if (!failure_) failure_ = QMMakeCurrentError(failure);
  return exportCodeOf(failure);
}

ErrorCode ExportOutput::write(File& file, std::string_view bytes) const {
  if (!file.whole) return notWritten(placeOfPrivateFolder(), file.file->Write(bytes.data(), bytes.size()));
  file.whole->write(bytes);
  file.whole->flush();
  return notWritten(file.path, file.whole->error());
}

int32_t ExportOutput::Write(uint32_t number, const void* bytes, uint32_t length, uint32_t* written) {
  if (written) *written = 0;
  if (number >= files_.size() || files_[number].writer == Writer::Library) return kExportWrongObject;
  File& file = files_[number];
  if (!file.isOpen) return kExportCancelled;
  if (file.writer == Writer::Engine) {
    if (auto e = write(file, {static_cast<const char*>(bytes), length})) return remembered(e);
    if (written) *written = length;
    return kExportDone;
  }
  if (!io_.write) return kExportNotImplemented;
  uint32_t taken = 0;
  int32_t answer = kExportMissing;
  if (auto e = library_.Run([&] { answer = io_.write(destination_, number, bytes, length, &taken); }))
    return remembered(e);
  if (written) *written = taken;
  if (answer) remembered(ExportDll::ToError(answer, library_.GetErrorText(destination_)));
  return answer;
}

int32_t ExportOutput::Seek(uint32_t number, int32_t origin, int64_t offset, uint64_t* position) {
  if (number >= files_.size() || files_[number].writer == Writer::Library) return kExportWrongObject;
  File& file = files_[number];
  if (!file.isOpen) return kExportCancelled;
  uint64_t reached = 0;
  int32_t answer = kExportNotImplemented;
  if (file.whole)
    answer = exportCodeOf(notWritten(file.path, file.whole->seek(origin, offset, reached)));
  else if (file.writer == Writer::Engine)
    answer = exportCodeOf(file.file->Seek(offset, origin, reached));
  else if (io_.seek)
    if (auto e = library_.Run([&] { answer = io_.seek(destination_, number, origin, offset, &reached); }))
      return exportCodeOf(e);
  if (position) *position = reached;
  return answer;
}

// ---- A saved report

// A report can only be saved to a path. Where the first file is written otherwise, the report is saved into
// the private folder, and finishReport copies it from there.
ErrorCode ExportOutput::beginReport(std::string& path) {
  if (files_.empty()) return QMSetError(error::notSupported);
  File& file = files_[0];
  if (file.file) {
    if (auto e = file.file->Close()) return e;
    file.file = nullptr;
    file.isOpen = false;
  }
  const bool isCopied = file.whole || file.writer == Writer::Destination;
  path = isCopied ? privateFolder() / "report" : file.path;
  // The report takes the place of the empty file that Open has made.
  return isCopied || file.writer == Writer::Library ? ErrorCode() : QMRemoveFile(path);
}

ErrorCode ExportOutput::finishReport(const std::string& path) {
  if (!files_[0].whole && files_[0].writer != Writer::Destination) return 0;
  constexpr uint32_t kBlock = 64 << 10;
  QMFile report;
  if (auto e = report.Open(path, CFile::modeRead | CFile::shareDenyWrite)) return e;
  std::string block(kBlock, '\0');
  for (;;) {
    size_t got = 0;
    const ErrorCode failure = report.Read(block.data(), kBlock, got);
    if (failure == error::endOfFile) return report.Close();
    if (failure) return failure;
    for (size_t taken = 0; taken < got;) {  // The destination may take less than it is given.
      uint32_t written = 0;
      if (const int32_t answer = Write(0, block.data() + taken, uint32_t(got - taken), &written))
        return ExportDll::ToError(answer, library_.GetErrorText(destination_));
      if (!written) return QMSetError(error::diskFull);
      taken += written;
    }
  }
}

// ---- The end

ErrorCode ExportOutput::closeThroughDestination(File& file, bool abandon) {
  file.isOpen = false;
  auto* const close = abandon ? io_.abandon : io_.close;
  int32_t answer = kExportDone;
  if (close)
    if (auto e = library_.Run([&] { answer = close(destination_, kReserved); })) return e;
  return ExportDll::ToError(answer, answer ? library_.GetErrorText(destination_) : nullptr);
}

ErrorCode ExportOutput::Finish() {
  for (File& file : files_) {
    if (file.isOpen && file.writer == Writer::Destination) {
      if (auto e = closeThroughDestination(file, false)) return e;
    } else if (file.isOpen && file.file) {
      file.isOpen = false;
      if (auto e = notWritten(placeOfPrivateFolder(), file.file->Close())) return e;
    }
  }
  names_.clear();
  // No file appears in its place before all others are closed without a failure.
  for (File& file : files_) {
    if (file.whole && std::exchange(file.isOpen, false))
      if (auto e = notWritten(file.path, file.whole->finish())) return e;
    names_.push_back(file.writer == Writer::Destination ? nullptr : file.path.c_str());
  }
  return 0;
}

void ExportOutput::Abandon() {
  for (File& file : files_) {
    if (!file.isOpen) continue;
    if (file.writer == Writer::Destination)
      static_cast<void>(closeThroughDestination(file, true));
    else if (file.whole)
      file.whole->abandon();
    else
      file.file->Abort();
    file.isOpen = false;
  }
}

bool ExportOutput::HasOwnFiles() const {
  return std::ranges::any_of(files_, [](const File& file) { return file.writer == Writer::Engine; });
}

}  // namespace vr
