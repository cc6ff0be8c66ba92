/*
 * Makes copies of a stub library loadable under chosen names and answers their entry lookups from
 * the one living puppet. The constructor gives the registry files of its own, lists the temporary
 * folder there and copies the stub into it. Each copy then gets pointers to find and note, static
 * functions that reach the puppet's entries and its noted calls through one shared pointer.
 */
#include "support/puppet_driver.h"

#include <stdexcept>

#include "platform/system/file.h"
#include "platform/system/registry.h"

static PuppetDriver* currentPuppet;

PuppetDriver::PuppetDriver(std::string_view libraryName, vr::DriverVersion version) : version_(version) {
  vr::useRegistryFiles(folder_ / "user.txt", folder_ / "machine.txt");
  vr::setRegistryValue(vr::HKEY_LOCAL_MACHINE, "SOFTWARE\\Vantrel Reports", "LibraryFolders",
                       std::vector{folder_.path});
  addLibrary(libraryName);
  currentPuppet = this;

  vr::DriverVersionEntry* tellVersion = [](uint16_t* major, uint16_t* minor, vr::DriverMessage) {
    *major = currentPuppet->version_.major;
    *minor = currentPuppet->version_.minor;
    return vr::DriverCode::Ok;
  };
  for (std::string kind : {"PhysDb", "PhysDict", "PhysDir", "InfoLib", "PhysSQL"})
    entries_[kind + "VersionNumber"] = reinterpret_cast<void*>(tellVersion);
  // This null stays until declareThreadSafe puts a function in its place.
  omit("IsThreadSafe");
}

PuppetDriver::~PuppetDriver() {
  currentPuppet = nullptr;
  vr::useRegistryFiles({}, {});
}

void PuppetDriver::addLibrary(std::string_view libraryName) {
  const std::string path = folder_ / (std::string(libraryName) + ".so");
  vr::copyFile(modulePath("puppet"), path);
  vr::Library& library = libraries_.emplace_back(path);
  if (!library) throw std::runtime_error(library.error());
  *library.entry<decltype(&find)>("PuppetFind") = &find;
  *library.entry<decltype(&note)>("PuppetNote") = &note;
}

void PuppetDriver::declareThreadSafe() {
  entries_["IsThreadSafe"] = reinterpret_cast<void*>(+[] { return 1; });
  entries_["InitPerThread"] = reinterpret_cast<void*>(+[] {
    note("InitPerThread");
    return 1;
  });
}

std::string PuppetDriver::calls() {
  const std::lock_guard lock(mutex_);
  return std::exchange(calls_, {});
}

void PuppetDriver::note(const char* entry) {
  if (!currentPuppet) return;
  const std::lock_guard lock(currentPuppet->mutex_);
  if (!currentPuppet->calls_.empty()) currentPuppet->calls_ += ' ';
  currentPuppet->calls_ += entry;
}

// An omitted entry is in the map as null and is answered with null, while a name that is not in
// the map gets the default that the caller passed.
void* PuppetDriver::find(const char* entry, void* byDefault) {
  if (!currentPuppet) return nullptr;
  const auto defined = currentPuppet->entries_.find(entry);
  return defined == currentPuppet->entries_.end() ? byDefault : defined->second;
}
