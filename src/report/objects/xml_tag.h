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
  std::string sourceName;  // of the field whose object gives the value
  std::string text;
  bool literal = true;  // the value is the text
  bool secondFlag = false;
  RDReportObject* sourceObject = nullptr;  // from ResolveAttributes until the report changes
  bool operator==(const RDXmlAttribute&) const = default;
};

class RDXmlTag {
 public:
  std::string name;         // empty until it is named
  bool suppressed = false;  // the export does not write it as text

  const std::vector<RDXmlAttribute>& GetAttributes() const { return attributes_; }
  int32_t FindAttribute(std::string_view name) const;  // -1
  void AddAttribute(RDXmlAttribute);                   // at the end; one of that name goes
  void Clear() { *this = {}; }
  void ResolveAttributes(const RDReportDefinition&);  // those whose field no object shows become literal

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
