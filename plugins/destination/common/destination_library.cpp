#include "plugins/destination/common/destination_library.h"

#include <filesystem>

#include "platform/window/application.h"
#include "plugins/export/common/output.h"

namespace vr {
namespace {

// One export, from KOTInitExportDestination to KOTTermExportDestination: the handle that the engine gets.
struct DestinationJob {
  FormatOptions options;
  const ExportFormatOutput& output;  // lives as long as the export
  std::string errorText;
  std::vector<std::string> places;  // of the files, as far as the engine writes them there
  std::vector<const char*> fileNames;
  ExportDestinationIO io;

  bool isInPlace(size_t file) const { return file < fileNames.size() && fileNames[file]; }
};

// The text of the last failure before there was a handle.
thread_local std::string textWithoutHandle;

DestinationJob& jobOf(ExportHandle handle) {
  return *static_cast<DestinationJob*>(handle);
}

ExportedFile exportedFile(const ExportFileSpec& file, const char* path, size_t number) {
  const std::string current = path ? path : "";
  // "*.pdf" suggests only an extension.
  const bool hasName = !isEmptyText(file.suggestedName) && *file.suggestedName != '*';
  return {.path = current,
          .name = file.writtenByLibrary || !hasName ? std::filesystem::path(current).filename().string()
                                                    : file.suggestedName,
          .mimeType = file.mimeType ? file.mimeType : "",
          .number = number,
          .isInPlace = file.writtenByLibrary != 0};
}

// "orders.csv" and "orders-2.png".
std::string placeOf(const ExportedFile& file, const std::filesystem::path& first) {
  std::filesystem::path place = first;
  if (file.number)
    place.replace_filename(first.stem().string() + "-" + std::to_string(file.number + 1) +
                           std::filesystem::path(file.name).extension().string());
  return place;
}

void letEngineWrite(DestinationJob& job, const std::string& firstPath) {
  for (size_t i = 0, number = 0; i < job.output.count; ++i) {
    const ExportFileSpec& file = *job.output.files[i];
    const bool isNamed = file.writtenByLibrary != 0;
    job.places.push_back(isNamed ? "" : placeOf(exportedFile(file, nullptr, number++), firstPath));
  }
  // Only now do the texts stay where they are.
  for (const std::string& place : job.places)
    job.fileNames.push_back(place.empty() ? nullptr : place.c_str());
  job.io = {.count = uint32_t(job.fileNames.size()), .fileNames = job.fileNames.data()};
}

FormatOptions completed(const DestinationLibrary& library, CWnd* parent, const ExportFormatOutput& output,
                        FormatOptions options) try {
  return library.complete(parent, output, std::move(options));
} catch (const ExportFailure& failure) {
  // Where nobody can be asked, nobody has cancelled: the program has left something out.
  if (failure.code != kExportCancelled || hasDisplay()) throw;
  throw ExportFailure(error::invalidExportOptions.value, {});
}

}  // namespace

void placeFiles(std::span<const ExportedFile> files, const std::string& firstPath) {
  std::vector<std::unique_ptr<ExportOutput>> placed;
  for (const ExportedFile& file : files) {
    if (file.isInPlace) continue;
    placed.push_back(ownOutput(placeOf(file, firstPath)));
    placed.back()->writeFile(file.path);
  }
  for (const std::unique_ptr<ExportOutput>& output : placed) output->finish();
}

const ExportDestinationList* DestinationEntries::list(const DestinationLibrary& library) {
  static const std::string name = resourceText(library.nameId);
  static const ExportDestinationInfo info{.name = name.c_str(), .destinationId = 0};
  static const ExportDestinationInfo* const pointer = &info;
  static const ExportDestinationList list{.count = 1, .destinations = &pointer};
  return &list;
}

int32_t DestinationEntries::init(const DestinationLibrary& library, void* parent, uint32_t destinationId,
                                 const void* given, const ExportFormatOutput* output, ExportHandle* handle,
                                 const ExportDestinationIO** io) {
  *handle = nullptr;
  *io = nullptr;
  return answerEntry(textWithoutHandle, [&] {
    if (destinationId) throw ExportFailure(kExportNotImplemented);
    FormatOptions options(library.options, given);
    if (library.complete)
      options = completed(library, static_cast<CWnd*>(parent), *output, std::move(options));
    auto job = std::make_unique<DestinationJob>(std::move(options), *output);
    if (const std::string first = library.place ? library.place(job->options) : ""; !first.empty()) {
      letEngineWrite(*job, first);
      *io = &job->io;
    }
    *handle = job.release();
  });
}

int32_t DestinationEntries::term(ExportHandle handle) {
  delete static_cast<DestinationJob*>(handle);
  return kExportDone;
}

int32_t DestinationEntries::encodeOptions(ExportHandle handle, void** options, uint32_t* length) {
  const std::vector<std::byte>& encoded = jobOf(handle).options.encoded();
  *options = const_cast<std::byte*>(encoded.data());
  *length = uint32_t(encoded.size());
  return kExportDone;
}

int32_t DestinationEntries::decodeOptions(const DestinationLibrary& library, void* options) {
  if (options) vr::decodeOptions(library.options, options);
  return kExportDone;
}

int32_t DestinationEntries::deliver(const DestinationLibrary& library, ExportHandle handle,
                                    const ExportOutputFiles* written) {
  DestinationJob& job = jobOf(handle);
  return answerEntry(job.errorText, [&] {
    std::vector<ExportedFile> files;
    size_t number = 0;
    for (uint32_t i = 0; i < written->count && i < job.output.count; ++i) {
      ExportedFile& file =
          files.emplace_back(exportedFile(*job.output.files[i], written->fileNames[i], number));
      number += !file.isInPlace;
      file.isInPlace |= job.isInPlace(i);
    }
    library.deliver(job.output, job.options, files);
  });
}

const char* DestinationEntries::errorText(ExportHandle handle) {
  return handle ? jobOf(handle).errorText.c_str() : textWithoutHandle.c_str();
}

}  // namespace vr
