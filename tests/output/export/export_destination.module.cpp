// A destination whose options begin with a file's path, as those for a disk file and for a database do.
#include <cstring>
#include <filesystem>

#include "output/export/puppets.h"

using namespace vr;

namespace {

// The test and the entries below share this one object: the test fills it through GetPuppet, and
// the entries read it when they are called.
ExportPuppet puppet;
// Set when a destination is initialised, then read when its options are encoded and when the file
// is delivered.
std::string target;

// The options come first, so a pointer to the block is also one to them. The path lies within,
// which lets the block be copied whole.
struct Encoded {
  ExportDiskOptions options;
  char path[200];
};

}  // namespace

extern "C" {
ExportPuppet* GetPuppet() {
  return &puppet;
}

int32_t KOTInitialize(uint32_t) {
  return puppet.initialize;
}
void KOTTerminate() {
  puppet.note("end");
}
uint16_t KOTGetVersion() {
  return puppet.version;
}
const ExportDestinationList* KOTGetExportDestinations() {
  // The list is built anew at each call, since a test may change the destinations. Its pointers
  // lead into the puppet's own vector and last until that changes.
  static std::vector<const ExportDestinationInfo*> destinations;
  static ExportDestinationList list;
  destinations.clear();
  for (const ExportDestinationInfo& info : puppet.destinations) destinations.push_back(&info);
  list.count = uint32_t(destinations.size());
  list.destinations = destinations.data();
  return &list;
}
int32_t KOTInitExportDestination(void*, uint32_t, const void* given, const ExportFormatOutput*,
                                 ExportHandle* handle, const ExportDestinationIO**) {
  // Without options the user would be asked, and the puppet's answer takes the place of the
  // dialog. With options the answer is ignored.
  if (!given && puppet.answer) return puppet.answer;
  const auto* options = static_cast<const ExportDiskOptions*>(given);
  target = !given                            ? puppet.path
           : options->size & kEncodedOptions ? static_cast<const Encoded*>(given)->path
                                             : options->fileName;
  *handle = &puppet;
  return 0;
}
int32_t KOTTermExportDestination(ExportHandle, uint32_t) {
  return 0;
}
int32_t KOTEncodeDestinationOptions(ExportHandle, void** encoded, uint32_t* length) {
  static Encoded block;
  // The flag shares the field with the size and tells a later initialisation to read the path from
  // the block instead of from fileName.
  block.options.size = sizeof block.options | kEncodedOptions;
  // The block is static and so starts as zeros; copying one character less than fits keeps the
  // last zero.
  std::strncpy(block.path, target.c_str(), sizeof block.path - 1);
  *encoded = &block;
  *length = sizeof block;
  return 0;
}
int32_t KOTDecodeDestinationOptions(ExportHandle, void* encoded) {
  auto& block = *static_cast<Encoded*>(encoded);
  // fileName leads into the block itself, so it is valid as long as the block is.
  block.options = {.fileName = block.path};
  return 0;
}
int32_t KOTFreeDestinationOptions(uint32_t, void*) {
  return 0;
}
int32_t KOTExportToDestination(ExportHandle, const ExportOutputFiles* files) {
  if (!files->count || !files->fileNames[0]) return kExportDone;  // The format is no file.
  std::error_code failure;
  // A target that exists already is not replaced: copy_file reports it, and the delivery fails.
  std::filesystem::copy_file(files->fileNames[0], target, failure);
  return failure ? kExportFailed : kExportDone;
}
const char* KOTGetErrorText(ExportHandle) {
  return "It cannot.";
}
}
