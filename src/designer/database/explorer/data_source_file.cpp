/*
 * Turns an explorer node into lines of text and back, so that a data source can be kept and
 * connected again. WriteDataSource reads its own text again before it answers, so ReadDataSource
 * decides what can be written. Both go through the lines in the same fixed order, and a change to
 * one needs the same change in the other.
 */
#include "designer/database/explorer/data_source_file.h"

#include <charconv>

#include "database/access/registry/connection_text.h"
#include "database/drivers/sql_driver.h"
#include "designer/database/explorer/node.h"
#include "framework/app/message.h"
#include "platform/base/text.h"

namespace vr {
namespace {

constexpr char kFileHeader[] = "[BrenlowSoftwareDataSource]", kLineEnd[] = "\r\n";

// Without a line end behind it, a line is the rest. After the last there are empty ones.
std::string_view takeLine(std::string_view& rest) {
  // From "a\r\nb" this takes "a" and leaves "b"; the next call takes "b" and leaves nothing.
  const size_t end = rest.find('\n');
  std::string_view line = rest.substr(0, end);
  rest.remove_prefix(end == rest.npos ? rest.size() : end + 1);
  if (line.ends_with('\r')) line.remove_suffix(1);
  return line;
}

uint32_t numberIn(std::string_view line) {
  int32_t number = 0;
  // Without digits at the front the number stays 0. It is read with a sign because the writer
  // casts the kind to int32_t: 4294967295 is written as -1 and comes back as 4294967295.
  std::from_chars(line.data(), line.data() + line.size(), number);
  return uint32_t(number);
}

std::string connectTextOf(const ExplorerNode& node) {
  const std::shared_ptr<DBGlobalBuffer> data = node.GetData();
  // Writing and comparing both use the text without its password, so a node that has one still
  // equals what is read again.
  return data ? DBWithoutPassword(data->Text()) : std::string();
}

bool sameDataSource(const ExplorerNode& a, const ExplorerNode& b) {
  // All properties are compared, those of the nodes above included, since the node that was read
  // has no parent and holds them itself.
  return a.GetName() == b.GetName() && a.GetDescription() == b.GetDescription() &&
         a.GetAllProperties() == b.GetAllProperties() && connectTextOf(a) == connectTextOf(b);
}

}  // namespace

std::optional<std::string> WriteDataSource(const ExplorerNode& node) {
  std::string text = kFileHeader;
  // Each line brings the line end before it, so the text ends without one.
  for (const std::string& line : {"; " + resourceText(textId::initStringNote), node.GetName(),
                                  node.GetDescription(), node.GetAllProperties().GetText()})
    text.append(kLineEnd).append(line);
  if (const std::string connectText = connectTextOf(node); !connectText.empty()) {
    // GetData is not null here, since a connect text that is not empty came from it.
    text.append(kLineEnd).append(std::to_string(int32_t(node.GetData()->kind)));
    text.append(kLineEnd).append(connectText);
    text.append(kLineEnd).append(node.GetData()->compareText ? "1" : "0");
  }
  // A text with a line end, for example, would be read as something else.
  const std::unique_ptr<ExplorerNode> readAgain = ReadDataSource(text);
  if (!readAgain || !sameDataSource(node, *readAgain)) return {};
  return text;
}

std::unique_ptr<ExplorerNode> ReadDataSource(std::string_view bytes) {
  const std::string text = textOfFile(bytes);
  std::string_view rest = text;
  if (takeLine(rest) != kFileHeader) return nullptr;
  takeLine(rest);  // the remark
  // The declarators run from left to right, which keeps the order of the lines.
  const std::string_view name = takeLine(rest), description = takeLine(rest);
  ExplorerProperties properties = ExplorerProperties::FromText(takeLine(rest));
  if (name.empty() || properties.IsEmpty()) return nullptr;

  auto node = std::make_unique<ExplorerNode>(ExplorerNodeKind::Server, std::string(name));
  node->SetProperties(std::move(properties));
  // The text does not store the node's kind, so the source type among the properties decides it.
  // The description is set afterwards because the node may be replaced here.
  if (node->GetSourceType() == ExplorerSourceType::Document) {
    auto document = std::make_unique<ExplorerNode>(ExplorerNodeKind::DatabaseFile, std::string(name));
    document->SetProperties(node->GetOwnProperties());
    node = std::move(document);
  }
  node->SetDescription(std::string(description));

  const std::string_view kind = takeLine(rest), connectText = takeLine(rest);
  if (connectText.empty()) return node;
  DBGlobalBuffer data = DBGlobalBuffer::OfText(connectText);
  data.kind = numberIn(kind);
  data.compareText = numberIn(takeLine(rest)) == 1;
  node->SetData(std::make_shared<DBGlobalBuffer>(std::move(data)));
  return node;
}

}  // namespace vr
