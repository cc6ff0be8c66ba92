// A well-formed XML document that leaves in pieces. Texts may be anything: what XML does not allow in them is
// replaced. Names have passed xmlName.
#pragma once
#include <exception>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

struct _xmlTextWriter;

namespace vr {

class XmlFile {
 public:
  explicit XmlFile(std::function<void(std::string_view)> write);  // it may throw

  ~XmlFile() { isOpen_ = false; }

  void beginElement(const std::string& name);
  void attribute(const std::string& name, std::string_view value);  // directly behind beginElement
  void text(std::string_view);
  void bytes(std::string_view);  // in Base64
  void endElement();
  void finish();

 private:
  static int writeBytes(void* file, const char* bytes, int length);
  void check(int result);

  const std::function<void(std::string_view)> write_;
  bool isOpen_ = true;          // Nothing is written any more when the document is given up.
  std::exception_ptr failure_;  // of `write`, until the library has returned
  std::unique_ptr<_xmlTextWriter, void (*)(_xmlTextWriter*)> writer_;
};

std::string xmlName(std::string_view);  // the nearest name that XML allows

}  // namespace vr
