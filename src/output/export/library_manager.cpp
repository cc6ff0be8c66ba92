/*
 * Keeps one process-wide list of export libraries and finds the one that offers a given format or
 * destination. ScanExportDlls fills the list under a lock; the getters hand out copies, so that
 * loading and searching work on a list nobody else changes. FindFormatAndDestination scans first,
 * then asks only libraries of the right name for their offers. Each offer shares its library,
 * which thus outlives UnloadAll while in use.
 */
#include "output/export/library_manager.h"

#include <set>

#include "framework/app/lock.h"
#include "framework/base/error.h"
#include "platform/system/library.h"
#include "platform/window/wait_cursor.h"

namespace vr::ExportDllManager {
namespace {

struct Libraries {
  std::vector<std::shared_ptr<ExportFormatDll>> formats;
  std::vector<std::shared_ptr<ExportDestinationDll>> destinations;
};

struct Process {
  QMCriticalSection lock;
  Libraries libraries;
  bool scanned = false;
};

Process& process() {
  static Process& one = *new Process;  // libraries end with the engine, never among the static objects
  return one;
}

// Nothing for the names of other libraries.
std::string pluginFor(std::string_view title) {
  if (!title.starts_with(kFormatPrefix)) return {};
  return std::string(kPluginPrefix) + std::string(title.substr(kFormatPrefix.size()));
}

Libraries findAll() {
  Libraries found;
  std::set<std::string> destinations, formats;
  // In each loop the set admits a title once, so of several files with one title the first path
  // found wins.
  for (const std::string& path : findLibraries("k7t*.dll"))
    if (destinations.insert(libraryTitle(path)).second)
      found.destinations.push_back(std::make_shared<ExportDestinationDll>(path));

  for (const std::string& path : findLibraries("vrxf_*.dll"))
    if (formats.insert(libraryTitle(path)).second)
      found.formats.push_back(std::make_shared<ExportFormatDll>(path));
  // Has to follow the plug-ins: with vrxf_pdf already in the set, k7mpdf is passed over. In the
  // other order both would be listed.
  for (const std::string& path : findLibraries("k7m*.dll")) {
    const std::string title = libraryTitle(path);
    if (!formats.contains(pluginFor(title)) && formats.insert(title).second)
      found.formats.push_back(std::make_shared<ExportFormatDll>(path));
  }
  return found;
}

template <class Offer, class Dll, class Info>
std::vector<Offer> readOffers(const std::shared_ptr<Dll>& library, uint32_t count, const Info* const* infos) {
  std::vector<Offer> offers;
  // A null array or entry yields no offer, so there may be fewer than `count`. Only pointers to
  // names are copied; the texts stay where the library keeps them.
  for (uint32_t i = 0; infos && i < count; ++i)
    if (infos[i]) offers.push_back({library, wholeRecord(*infos[i])});
  return offers;
}

ExportFormat findFormat(const std::string& title, uint32_t id) {
  const std::string plugin = pluginFor(title);
  for (const auto& library : GetFormatLibraries()) {
    const std::string name = library->GetBaseName();
    // Names are compared before GetFormats, which would load the library. Both are tried because a
    // plug-in is listed instead of the library it replaces.
    if (name != title && name != plugin) continue;
    for (ExportFormat& offer : GetFormats(library))
      if (offer.info.formatId == id) return std::move(offer);
  }
  return {};
}

ExportDestination findDestination(const std::string& title, uint32_t id) {
  for (const auto& library : GetDestinationLibraries()) {
    if (library->GetBaseName() != title) continue;
    for (ExportDestination& offer : GetDestinations(library))
      if (offer.info.destinationId == id) return std::move(offer);
  }
  return {};
}

// A library that could not be loaded may be there now, as when the process could open no more files.
template <class Dll>
void renewUnusable(std::vector<std::shared_ptr<Dll>>& libraries) {
  // The new object takes the same place in the list; whoever holds the old one keeps it.
  for (std::shared_ptr<Dll>& library : libraries)
    if (library->IsUnusable()) library = std::make_shared<Dll>(library->GetFileName());
}

}  // namespace

ErrorCode ScanExportDlls() {
  Process& all = process();
  const QMConditionalLock lock(all.lock);
  if (all.scanned) {
    renewUnusable(all.libraries.formats);
    renewUnusable(all.libraries.destinations);
    return 0;
  }
  const CWaitCursor waiting;
  Libraries found = findAll();
  // One kind alone is dropped with `found`: three formats and no destination leave `scanned`
  // false.
  if (found.formats.empty() || found.destinations.empty())
    return QMSetError(error::exportLibrariesNotScanned, QMSetError(error::noExportLibraries));
  all.libraries = std::move(found);
  all.scanned = true;
  return 0;
}

void UnloadAll() {
  Process& all = process();
  // Declared before the lock because locals are destroyed in reverse order: the lock goes first,
  // and only then do library destructors run.
  Libraries unloaded;  // They go after the lock.
  const QMConditionalLock lock(all.lock);
  std::swap(all.libraries, unloaded);
  all.scanned = false;
}

std::vector<std::shared_ptr<ExportFormatDll>> GetFormatLibraries() {
  const QMConditionalLock lock(process().lock);
  return process().libraries.formats;
}

std::vector<std::shared_ptr<ExportDestinationDll>> GetDestinationLibraries() {
  const QMConditionalLock lock(process().lock);
  return process().libraries.destinations;
}

std::vector<ExportFormat> GetFormats(const std::shared_ptr<ExportFormatDll>& library) {
  const ExportFormatList* list = library->GetExportFormats();
  if (!list) return {};
  return readOffers<ExportFormat>(library, list->count, list->formats);
}

std::vector<ExportDestination> GetDestinations(const std::shared_ptr<ExportDestinationDll>& library) {
  const ExportDestinationList* list = library->GetExportDestinations();
  if (!list) return {};
  return readOffers<ExportDestination>(library, list->count, list->destinations);
}

ErrorCode FindFormatAndDestination(LibraryNumber format, LibraryNumber destination, ExportRequest& request) {
  // Cleared first so that no failure leaves a former choice in the request; its option blocks are
  // not touched.
  request.format = {};
  request.destination = {};
  if (auto e = ScanExportDlls())
    return QMSetError(error::exportFormatNotFound, QMSetError(error::exportLibrariesNotAvailable, e));

  request.format = findFormat(currentExportTitle(format.library), format.id);
  if (!request.format.library)
    return QMSetError(error::exportFormatNotFound, QMSetError(error::unknownExportFormat));
  // The result is 0 even if no destination was found, so the caller has to test
  // destination.library.
  request.destination = findDestination(currentExportTitle(destination.library), destination.id);
  return 0;
}

}  // namespace vr::ExportDllManager
