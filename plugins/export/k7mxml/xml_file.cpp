/*
 * Writes XML through libxml2's text writer and hands the bytes to a function of the caller. Each
 * call on XmlFile goes to the writer, which calls writeBytes when it passes bytes on; an exception
 * from there is kept in failure_ and thrown again by check, after the library has returned.
 */
#include "plugins/export/k7mxml/xml_file.h"

#include <libxml/xmlwriter.h>

#include "platform/base/text.h"
#include "plugins/export/common/failure.h"
#include "plugins/export/common/plain_text.h"

namespace vr {
namespace {

// Replaces characters that XML does not allow, and bytes that are no UTF-8. The library escapes the rest.
std::string xmlText(std::string_view text) {
  std::string allowed;
  for (size_t at = 0; at < text.size();) appendCharacter(allowed, characterForXml(nextCharacter(text, at)));
  return allowed;
}

const xmlChar* forXml(const std::string& text) {
  return reinterpret_cast<const xmlChar*>(text.c_str());
}

}  // namespace

// "Total (net)" becomes "Total__net_", and "2nd" becomes "_2nd".
std::string xmlName(std::string_view text) {
  std::string name;
  for (size_t at = 0; at < text.size();) {
    std::string next = "_";  // Some characters are allowed only behind another one.
    // Each character is tested behind a "_", where digits and hyphens are allowed;
    // xmlValidateNCName returns 0 for a valid name. A colon is not allowed, so "a:b" becomes
    // "a_b".
    appendCharacter(next, nextCharacter(text, at));
    name += xmlValidateNCName(forXml(next), 0) ? "_" : next.substr(1);
  }
  // Here the beginning counts: a leading digit gets a "_" in front, and an empty text becomes "_".
  return xmlValidateNCName(forXml(name), 0) ? "_" + name : name;
}

XmlFile::XmlFile(std::function<void(std::string_view)> write)
    : write_(std::move(write)), writer_(nullptr, xmlFreeTextWriter) {
  xmlOutputBuffer* buffer = xmlOutputBufferCreateIO(writeBytes, nullptr, this, nullptr);
  if (!buffer) throw std::bad_alloc();
  writer_.reset(xmlNewTextWriter(buffer));
  if (!writer_) {
    // The buffer belongs to the writer only once there is one.
    xmlOutputBufferClose(buffer);
    throw std::bad_alloc();
  }
  xmlTextWriterSetIndent(writer_.get(), 1);
  check(xmlTextWriterStartDocument(writer_.get(), "1.0", "UTF-8", nullptr));
}

// No exception may pass through the C library.
int XmlFile::writeBytes(void* file, const char* bytes, int length) {
  auto& self = *static_cast<XmlFile*>(file);
  // After a failure, or while the destructor frees the writer, bytes are dropped but reported as
  // written.
  if (self.failure_ || !self.isOpen_) return length;
  try {
    self.write_({bytes, size_t(length)});
  } catch (...) {
    self.failure_ = std::current_exception();
  }
  return length;
}

void XmlFile::check(int result) {
  // The caller's exception goes before the library's result. It is kept, so later calls throw it
  // again.
  if (failure_) std::rethrow_exception(failure_);
  if (result < 0) throw std::bad_alloc();
}

void XmlFile::beginElement(const std::string& name) {
  check(xmlTextWriterStartElement(writer_.get(), forXml(name)));
}
void XmlFile::attribute(const std::string& name, std::string_view value) {
  check(xmlTextWriterWriteAttribute(writer_.get(), forXml(name), forXml(xmlText(value))));
}
void XmlFile::text(std::string_view text) {
  if (!text.empty()) check(xmlTextWriterWriteString(writer_.get(), forXml(xmlText(text))));
}
void XmlFile::bytes(std::string_view bytes) {
  check(xmlTextWriterWriteBase64(writer_.get(), bytes.data(), 0, int(bytes.size())));
}
void XmlFile::endElement() {
  check(xmlTextWriterEndElement(writer_.get()));
}
void XmlFile::finish() {
  check(xmlTextWriterEndDocument(writer_.get()));
  // Brings out the last bytes, so that a failure to write them still reaches the caller.
  check(xmlTextWriterFlush(writer_.get()));
}

}  // namespace vr
