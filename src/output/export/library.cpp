/*
 * Opens and closes the exchange with an export library and turns its numeric answers into engine
 * errors. A Kind record holds the entry names, error codes and known versions of formats, another
 * those of destinations, so BindEntries serves both. ToError and ToStepError translate later
 * answers, and KeepOptions ties option memory to the library that must release it.
 */
#include "output/export/library.h"

#include "framework/base/error.h"
#include "report/document/formats.h"

namespace vr {
namespace {

// Major fills the upper 16 bits and minor the lower: 3 and 2 would give 0x00030002. A minor of
// 65536 or more would run into the major.
constexpr uint32_t kVersionForLibraries = uint32_t(kEngineVersion.major) << 16 | kEngineVersion.minor;

}  // namespace

std::string currentExportTitle(std::string_view name) {
  std::string title = libraryTitle(name);
  if (title.size() > 1 && title[1] == 'o') title[1] = '7';  // "kompdf" is k7mpdf, "kotdisk" k7tdisk.
  return title;
}

// The bytes are copied flat, so pointers inside the block still point where they did. The array
// deleter survives the conversion to void.
ExportOptionsBlock copyExportOptions(const void* block, uint32_t length) {
  if (!block || !length) return {};
  std::shared_ptr<std::byte[]> copy = std::make_shared<std::byte[]>(length);
  std::memcpy(copy.get(), block, length);
  return copy;
}

// ---- Beginning and end

struct ExportDll::Kind {
  const char *initialize, *terminate, *getVersion;  // the names of its entries
  ErrorCode entryMissing, notInitialized;
  // Answers of its initialization that mean error::libraryUnusable. Other failures are `notInitialized`.
  std::initializer_list<int32_t> unusableAnswers;
  std::initializer_list<uint16_t> versions;        // that we know

  static const Kind format, destination;
};

constexpr ExportDll::Kind ExportDll::Kind::format{
    .initialize = "KOMInitialize",
    .terminate = "KOMTerminate",
    .getVersion = "KOMGetVersion",
    .entryMissing = error::exportEntryMissing,
    .notInitialized = error::exportFormatInitFailed,
    .unusableAnswers = {kExportMissing},
    .versions = {kExportVersion100, kExportVersion452, kExportVersion500, kExportVersion800}};
// Here kExportFailed from KOTInitialize means libraryUnusable, while from KOMInitialize it gives
// exportFormatInitFailed.
constexpr ExportDll::Kind ExportDll::Kind::destination{.initialize = "KOTInitialize",
                                                       .terminate = "KOTTerminate",
                                                       .getVersion = "KOTGetVersion",
                                                       .entryMissing = error::libraryUnusable,
                                                       .notInitialized = error::exportDestinationInitFailed,
                                                       .unusableAnswers = {kExportMissing, kExportFailed},
                                                       .versions = {kExportVersion100, kExportVersion500}};

ExportDll::ExportDll(std::string fileName, const Kind& kind)
    : QMDLLModule(std::move(fileName)),
      kind_(kind),
      Initialize(*this, kind.initialize, kMissing),
      Terminate(*this, kind.terminate),
      GetVersion(*this, kind.getVersion, 0) {}

// Unloading has to happen here: once this destructor ends, Terminate is destroyed and a virtual
// call from the base no longer reaches UnbindEntries.
ExportDll::~ExportDll() {
  if (IsLoaded()) static_cast<void>(Unload());
}

ErrorCode ExportDll::BindEntries() {
  if (FindMissingEntry()) return QMSetError(kind_.entryMissing, 0, GetFileName());
  const int32_t answer = Initialize(kVersionForLibraries);
  if (std::ranges::count(kind_.unusableAnswers, answer))
    return QMSetError(error::libraryUnusable, 0, GetFileName());
  if (answer) return QMSetError(kind_.notInitialized, 0, GetFileName());
  version = GetVersion();
  if (std::ranges::count(kind_.versions, version)) return 0;
  // Initialization has succeeded by now, so Terminate is called before the library is refused; the
  // failures above return without it.
  Terminate();
  return QMSetError(error::exportLibraryVersion, 0, GetFileName());
}

ErrorCode ExportDll::UnbindEntries() {
  Terminate();
  return 0;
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

// Unlike ToError it keeps no separate error for other failures: kExportDiskFull becomes `failure`
// here, but diskFull there.
ErrorCode ExportDll::ToStepError(int32_t answer, ErrorCode failure, const char* text) {
  if (answer == kExportDone) return 0;
  if (answer == kExportCancelled) return QMSetError(error::userCancelled);
  return QMSetError(failure, 0, text ? text : "");
}

// ---- Formats

ExportFormatDll::ExportFormatDll(std::string fileName) : ExportDll(std::move(fileName), Kind::format) {}

ExportOptionsBlock ExportFormatDll::KeepOptions(uint32_t formatId, void* encoded, uint32_t length) {
  // Null is tested first because a shared_ptr with a deleter calls it even for null.
  if (!encoded || !OwnsEncodedOptions()) return copyExportOptions(encoded, length);
  // The deleter shares the library, which therefore cannot be destroyed before FreeFormatOptions
  // has run. This needs an object that a shared_ptr already owns, as findAll makes them.
  return {encoded, [library = shared_from_this(), formatId](void* block) {
            library->FreeFormatOptions(formatId, block);
          }};
}

// ---- Destinations

ExportDestinationDll::ExportDestinationDll(std::string fileName)
    : ExportDll(std::move(fileName), Kind::destination) {}

}  // namespace vr
