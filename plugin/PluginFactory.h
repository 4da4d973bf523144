#pragma once

#include <cstdint>
#include <memory>

#include "plugin/PluginRecords.h"
#include "plugin/TarvoPluginDefinition.h"
#include "qBBase/Util/Context.h"
#include "qBBase/Util/Dictionary.h"
#include "qBBase/Util/String.h"

class Plugin;

class EditorOwner;

namespace DSP {
class TransformBase;
}
namespace UI {
class Canvas;
class EditorWindow;
class MainPluginWindowNativeState;
struct Point;
}  // namespace UI

/// Makes every object that differs from product to product; the only place that names the product's classes.
/// There is one factory in a process; any thread may use it.
class PluginFactory {
 public:
  virtual ~PluginFactory() = default;

  /// Lives as long as the factory.
  virtual const PluginDefinition& GetPluginDefinition() const = 0;

  /// The engine for an instance, whose sample rate and channels it takes over.
  virtual std::unique_ptr<DSP::TransformBase> CreateTransform(Plugin& instance) = 0;

  virtual std::unique_ptr<PluginCore> CreatePlugin(PluginHostCallback hostCallback, uint64_t hostContext,
                                                   const String& bundlePath,
                                                   const PluginCreationBlock& creationBlock,
                                                   uint32_t channelConfig, bool reservedFlag,
                                                   bool recordAllocations, float sampleRate) = 0;

  /// The look of the widgets that other widgets make. Nothing without a canvas.
  virtual void InstallWidgetFactories(UI::Canvas* canvas) = 0;
  /// An editor in the host's view, at this position in it; null when it has none.
  virtual std::unique_ptr<UI::EditorWindow> CreateMainWindow(
      UI::Canvas& canvas, void* parentView, const UI::Point& position, EditorOwner& owner,
      std::shared_ptr<UI::MainPluginWindowNativeState> nativeState) = 0;

  /// Reader and writer of the saved state's text.
  virtual std::unique_ptr<Util::DictionaryReader> CreateDictionaryReader() = 0;
  virtual std::unique_ptr<Util::DictionaryWriter> CreateDictionaryWriter() = 0;

  /// Puts a holder that shares `object` into `context`.
  virtual void CreateContext(const std::shared_ptr<void>& object,
                             std::unique_ptr<Context::ContextBase>& context) = 0;
};

/// The factory of Tarvo.
class PluginFactoryImpl : public PluginFactory {
 public:
  const PluginDefinition& GetPluginDefinition() const override { return m_definition; }
  std::unique_ptr<DSP::TransformBase> CreateTransform(Plugin& instance) override;
  std::unique_ptr<PluginCore> CreatePlugin(PluginHostCallback hostCallback, uint64_t hostContext,
                                           const String& bundlePath, const PluginCreationBlock& creationBlock,
                                           uint32_t channelConfig, bool reservedFlag, bool recordAllocations,
                                           float sampleRate) override;
  void InstallWidgetFactories(UI::Canvas* canvas) override;
  std::unique_ptr<UI::EditorWindow> CreateMainWindow(
      UI::Canvas& canvas, void* parentView, const UI::Point& position, EditorOwner& owner,
      std::shared_ptr<UI::MainPluginWindowNativeState> nativeState) override;
  std::unique_ptr<Util::DictionaryReader> CreateDictionaryReader() override;
  std::unique_ptr<Util::DictionaryWriter> CreateDictionaryWriter() override;
  void CreateContext(const std::shared_ptr<void>& object,
                     std::unique_ptr<Context::ContextBase>& context) override;

 private:
  Tarvo::PluginDefinitionImpl m_definition;
};

/// The one factory, made by the first call.
PluginFactory& GetPluginFactory();

/// Puts another factory in its place, so that tests choose the engine; null restores the product's. Only
/// while there is no instance.
void SetPluginFactory(std::shared_ptr<PluginFactory> factory);
