// A data source as a text, with which the explorer connects again. Lines end with CR LF, the last one with
// nothing:
//
//   [BrenlowSoftwareDataSource]
//   ; a remark
//   name
//   description     may be empty
//   properties      those of the node and of the nodes above it; see properties.h
//   kind            These three are there when it has a connect text: a number of the driver,
//   connect text    without its password,
//   comparing       and 1 when only a log-on with the same text may share the session.
//
// It is written in UTF-8. What is not valid UTF-8 is read as code page 1252, and a line may end with LF only.
#pragma once
#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace vr {

class ExplorerNode;

// Nothing when the form cannot hold one of its texts, such as a name with a line end.
std::optional<std::string> WriteDataSource(const ExplorerNode&);
// A server, a database file, or a document. Null when the text is none of a data source.
std::unique_ptr<ExplorerNode> ReadDataSource(std::string_view bytes);

}  // namespace vr
