// The element under which the XML export writes a report, an area, a section or an object.
//
//   337 { name, 0, flag, count }   339 { name, literal, source name, text, flag } ...   338
#pragma once
#include <string>
#include <vector>

#include "framework/base/error.h"

namespace vr {

class FieldSink;
class QMArchive;
class QMTSLVStream;
class RDReportDefinition;
class RDReportObject;

struct RDXmlAttribute {
  std::string name;
  std::string sourceName;  // The name of the field whose object gives the value.
  std::string text;
  bool literal = true;                     // The value is `text`, not that of a field.
  bool secondFlag = false;                 // Stored reports have it, and nobody here asks for it.
  RDReportObject* sourceObject = nullptr;  // Valid from ResolveAttributes until the report changes.
  bool operator==(const RDXmlAttribute&) const = default;
};

class RDXmlTag {
 public:
  std::string name;         // empty until it is named
  bool suppressed = false;  // the export does not write it as text

  const std::vector<RDXmlAttribute>& GetAttributes() const { return attributes_; }
  int32_t FindAttribute(std::string_view name) const;  // Answers -1 if it is not there.
  void AddAttribute(RDXmlAttribute);  // Appends it, and removes an attribute of the same name.
  void Clear() { *this = {}; }
  // Attributes whose field no object shows become literal.
  void ResolveAttributes(const RDReportDefinition&);

  ErrorCode SaveToStream(QMTSLVStream&) const;
  ErrorCode LoadTags(QMTSLVStream&);
  ErrorCode WriteTags(QMArchive&) const;
  ErrorCode ReadTags(QMArchive&);
  bool operator==(const RDXmlTag&) const = default;

 private:
  ErrorCode transfer(FieldSink&);

  std::vector<RDXmlAttribute> attributes_;
};

bool IsXmlNameChar(char32_t);

}  // namespace vr
