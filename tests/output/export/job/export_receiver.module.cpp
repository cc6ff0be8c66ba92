/*
 * Plays the destination of an export for the tests, with one static receiver that is both the
 * handle and the record of the calls. A test fetches it and sets its answers; the engine then
 * initializes, delivers and terminates. Exports share this one object, so they must not overlap.
 */
#include "output/export/job/recorder.h"

using namespace vr;

static ExportReceiver receiver;

extern "C" {
ExportReceiver* GetReceiver() {
  return &receiver;
}

int32_t KOTInitialize(uint32_t) {
  return 0;
}
void KOTTerminate() {}
uint16_t KOTGetVersion() {
  return kExportVersion500;
}
const ExportDestinationList* KOTGetExportDestinations() {
  return nullptr;
}
int32_t KOTInitExportDestination(void*, uint32_t, const void*, const ExportFormatOutput* output,
                                 ExportHandle* handle, const ExportDestinationIO** io) {
  receiver.suggestedName = output->count ? output->files[0]->suggestedName : "";
  receiver.reportFileName = output->reportFileName;
  receiver.title = output->title;
  *handle = &receiver;
  *io = &receiver.io;
  // The handle and the functions are set even when the answer is a failure.
  return receiver.initAnswer;
}
int32_t KOTTermExportDestination(ExportHandle, uint32_t abandoned) {
  receiver.note(abandoned ? "abandoned" : "done");
  return 0;
}
int32_t KOTEncodeDestinationOptions(ExportHandle, void** options, uint32_t* length) {
  static char encoded[] = "place";
  *options = encoded;
  *length = sizeof encoded;
  return 0;
}
int32_t KOTDecodeDestinationOptions(ExportHandle, void* options) {
  static_cast<char*>(options)[0] = 'P';
  return 0;
}
int32_t KOTFreeDestinationOptions(uint32_t, void*) {
  return 0;
}
int32_t KOTExportToDestination(ExportHandle, const ExportOutputFiles* files) {
  receiver.note("deliver");
  // Runs before the answer is given, so a refused result is seen too.
  if (receiver.onDelivery) receiver.onDelivery(*files);
  return receiver.deliveryAnswer;
}
const char* KOTGetErrorText(ExportHandle) {
  return "The receiver refuses.";
}
}
