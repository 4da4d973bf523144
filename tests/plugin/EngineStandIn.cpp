/// Makes the factory whole for tests that need no engine.

#include "DSP/Elements/TransformBase.h"
#include "plugin/PluginFactory.h"
#include "tests/plugin/FakePlugin.h"

std::unique_ptr<DSP::TransformBase> PluginFactoryImpl::CreateTransform(Plugin&) {
  return nullptr;
}

std::unique_ptr<PluginCore> PluginFactoryImpl::CreatePlugin(PluginHostCallback hostCallback, uint64_t,
                                                            String const&,
                                                            PluginCreationBlock const& creationBlock,
                                                            uint32_t, bool, bool, float) {
  return std::make_unique<FakePlugin>(hostCallback, creationBlock);
}
