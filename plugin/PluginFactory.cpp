#include "plugin/PluginFactory.h"

#include "qBBase/Util/DictionaryReaderJSON.h"
#include "qBBase/Util/JSONDictionaryWriter.h"

PluginFactory& GetPluginFactory() {
  static std::shared_ptr<PluginFactory> const factory = std::make_shared<PluginFactoryImpl>();
  return *factory;
}

PluginDefinition const& GetPluginDefinition() {
  return GetPluginFactory().GetPluginDefinition();
}

std::unique_ptr<Util::DictionaryReader> PluginFactoryImpl::CreateDictionaryReader() {
  return std::make_unique<Util::DictionaryReaderJSON>();
}

std::unique_ptr<Util::DictionaryWriter> PluginFactoryImpl::CreateDictionaryWriter() {
  return std::make_unique<Util::JSONDictionaryWriter>();
}

void PluginFactoryImpl::CreateContext(std::shared_ptr<void> const& object,
                                      std::unique_ptr<Context::ContextBase>& context) {
  context = std::make_unique<Context::ContextBase>(object);
}
