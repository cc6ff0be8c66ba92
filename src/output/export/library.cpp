#include "output/export/library.h"

#include "framework/base/error.h"
#include "report/document/formats.h"

namespace vr {
namespace {

constexpr uint32_t kVersionForLibraries = uint32_t(kEngineVersion.major) << 16 | kEngineVersion.minor;

template <class Dll>
ErrorCode startLibrary(Dll& dll, std::initializer_list<int32_t> unusableAnswers, ErrorCode notInitialized,
                       std::initializer_list<uint16_t> versions) {
  const int32_t answer = dll.Initialize(kVersionForLibraries);
  if (std::ranges::count(unusableAnswers, answer))
    return QMSetError(error::libraryUnusable, 0, dll.GetFileName());
  if (answer) return QMSetError(notInitialized, 0, dll.GetFileName());
  dll.version = dll.GetVersion();
  if (std::ranges::count(versions, dll.version)) return 0;
  dll.Terminate();
  return QMSetError(error::exportLibraryVersion, 0, dll.GetFileName());
}

}  // namespace

std::string currentExportTitle(std::string_view name) {
  std::string title = libraryTitle(name);
  if (title.size() > 1 && title[1] == 'o') title[1] = '7';
  return title;
}

ExportOptionsBlock copyExportOptions(const void* block, uint32_t length) {
  if (!block || !length) return {};
  std::shared_ptr<std::byte[]> copy = std::make_shared<std::byte[]>(length);
  std::memcpy(copy.get(), block, length);
  return copy;
}

// ---- Answers

ErrorCode ExportDll::ToError(int32_t answer, const char* text) {
  switch (answer) {
    case kExportDone: return 0;
    case kExportFailed: return QMSetError(error::exportLibraryError, 0, text ? text : "");
    case kExportMissing:
    case kExportNotImplemented: return QMSetError(error::notImplemented);
    case kExportNoMemory: return QMSetError(error::memoryFull);
    case kExportDiskFull: return QMSetError(error::diskFull);
    case kExportCancelled: return QMSetError(error::userCancelled);
    default: return QMSetError(error::notSupported);
  }
}

ErrorCode ExportDll::ToStepError(int32_t answer, ErrorCode failure, const char* text) {
  if (answer == kExportDone) return 0;
  if (answer == kExportCancelled) return QMSetError(error::userCancelled);
  return QMSetError(failure, 0, text ? text : "");
}

// ---- Formats

ExportFormatDll::~ExportFormatDll() {
  if (IsLoaded()) static_cast<void>(Unload());
}

ErrorCode ExportFormatDll::BindEntries() {
  if (FindMissingEntry()) return QMSetError(error::exportEntryMissing, 0, GetFileName());
  return startLibrary(*this, {kExportMissing}, error::exportFormatInitFailed,
                      {kExportVersion100, kExportVersion452, kExportVersion500, kExportVersion800});
}

ErrorCode ExportFormatDll::UnbindEntries() {
  Terminate();
  return 0;
}

ExportOptionsBlock ExportFormatDll::KeepOptions(uint32_t formatId, void* encoded, uint32_t length) {
  if (!encoded || !OwnsEncodedOptions()) return copyExportOptions(encoded, length);
  return {encoded, [library = shared_from_this(), formatId](void* block) {
            library->FreeFormatOptions(formatId, block);
          }};
}

// ---- Destinations

ExportDestinationDll::~ExportDestinationDll() {
  if (IsLoaded()) static_cast<void>(Unload());
}

ErrorCode ExportDestinationDll::BindEntries() {
  if (FindMissingEntry()) return QMSetError(error::libraryUnusable, 0, GetFileName());
  return startLibrary(*this, {kExportMissing, kExportFailed}, error::exportDestinationInitFailed,
                      {kExportVersion100, kExportVersion500});
}

ErrorCode ExportDestinationDll::UnbindEntries() {
  Terminate();
  return 0;
}

}  // namespace vr
