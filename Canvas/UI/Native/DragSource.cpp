#include "Canvas/UI/Native/DragSource.h"

#include <utility>

#include "Platform/Desktop/DragSession.h"
#include "Platform/Desktop/Pasteboard.h"
#include "qBBase/Util/MakerDomain.h"

namespace UI::Native {

namespace {

constexpr char kTextTypeName[] = "String";

struct OperationPair {
  unsigned own;
  unsigned desktop;
};
constexpr OperationPair kOperations[] = {
    {kDragCopy, Platform::kDragCopy}, {kDragMove, Platform::kDragMove}, {kDragLink, Platform::kDragLink}};

const std::string& dataTypePrefix() {
  static const std::string prefix = std::string(Util::kMakerDomain) + ".datatype.";
  return prefix;
}

template <typename Provider>
Provider findProvider(const std::map<String, Provider>& providers, const String& typeName) {
  const auto found = providers.find(typeName);
  return found == providers.end() ? Provider() : found->second;
}

}  // namespace

void DragSource::setTextProvider(const String& typeName, TextProvider provider) {
  textProviders[typeName] = std::move(provider);
}

void DragSource::setDataProvider(const String& typeName, DataProvider provider) {
  dataProviders[typeName] = std::move(provider);
}

DragSource::TextProvider DragSource::getTextProvider(const String& typeName) const {
  return findProvider(textProviders, typeName);
}

DragSource::DataProvider DragSource::getDataProvider(const String& typeName) const {
  return findProvider(dataProviders, typeName);
}

std::set<String> DragSource::getTypeNames() const {
  std::set<String> names;
  for (const auto& [name, provider] : textProviders) names.insert(name);
  for (const auto& [name, provider] : dataProviders) names.insert(name);
  return names;
}

std::string pasteboardType(const String& typeName) {
  return typeName == kTextTypeName ? Platform::Pasteboard::kText : dataTypePrefix() + typeName.CStr();
}

String typeNameOfPasteboardType(const std::string& type) {
  if (type == Platform::Pasteboard::kText) return kTextTypeName;
  return type.starts_with(dataTypePrefix()) ? String(type.substr(dataTypePrefix().size())) : String(type);
}

unsigned toDesktopOperations(unsigned operations) {
  unsigned result = 0;
  for (const OperationPair& pair : kOperations) result |= operations & pair.own ? pair.desktop : 0;
  return result;
}

unsigned fromDesktopOperations(unsigned operations) {
  unsigned result = 0;
  for (const OperationPair& pair : kOperations) result |= operations & pair.desktop ? pair.own : 0;
  return result;
}

}  // namespace UI::Native
