/*
 * Makes editor documents through a factory that can be exchanged, and keeps the measuring context
 * alive while a document prints by it.
 */
#include "report/text/rich_text_document.h"

#include "report/text/measuring_context.h"

namespace vr {
namespace {

std::atomic<RDRichTextDocument::Factory> factory = createEditorDocument;

}  // namespace

ErrorCode RDRichTextDocument::Create(Ref<RDRichTextDocument>& document) {
  document = nullptr;
  if (auto e = factory.load()(document)) return e;
  // Success without a document is treated as a failure.
  return document ? 0 : QMSetError(error::memoryFull);
}

RDRichTextDocument::Factory RDRichTextDocument::SetFactory(Factory other) {
  return factory.exchange(other);
}

RDRichTextDocument::~RDRichTextDocument() {
  if (measuring_) measuring_->Release();
}

void RDRichTextDocument::UseMeasuringContext(RDPaigeManager* measuring) {
  // Taking the new reference first lets the same context be passed again without losing its last
  // one.
  if (measuring) measuring->AddRef();
  SetPrintDevice(measuring ? measuring->GetDC() : nullptr);
  if (RDPaigeManager* before = std::exchange(measuring_, measuring)) before->Release();
}

ErrorCode RDRichTextDocument::ReplaceAllText(std::string_view text) {
  SelectAll();
  return Insert(text);
}

}  // namespace vr
