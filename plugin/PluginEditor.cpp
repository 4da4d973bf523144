/// The operations on the instance's editor.

#include <utility>

#include "Canvas/UI/Accessibility/Accessibility.h"
#include "Canvas/UI/Basics/PlatformSupport.h"
#include "Canvas/UI/Core/Canvas.h"
#include "Canvas/UI/Core/Frame.h"
#include "Canvas/UI/DefaultWidgets.h"
#include "Canvas/UI/Design/InstallDesignTools.h"
#include "Canvas/UI/Native/MessageBox.h"
#include "Canvas/UI/Native/PlatformSupportFactoryCocoa.h"
#include "DSP/Elements/DSPCommand.h"
#include "Platform/Desktop/Panel.h"
#include "Services/TestAutomation/TestAutomationCore.h"
#include "plugin/EditorWindow.h"
#include "plugin/Plugin.h"
#include "plugin/PluginAllocationRecording.h"
#include "plugin/PluginDefinition.h"
#include "plugin/PluginFactory.h"
#include "plugin/PluginUICodeToken.h"
#include "qBBase/Util/Thread.h"

bool Plugin::IsEditorOpen() const {
  return m_editorView != nullptr;
}

// ---- Opening and closing ----

bool Plugin::instantiateUI(void* parentView, int32_t x, int32_t y, uint32_t /*unused*/, uint32_t nativeWindow,
                           bool mayActivate, std::shared_ptr<UI::MainPluginWindowNativeState> nativeState,
                           bool recordAllocations) {
  // A host that has destroyed the window around the editor may open it again without closing it.
  if (m_editor && !m_editor->getNativeView()) closeEditor(true);
  if (m_editor) return false;
  const AllocationRecording recording(*this, recordAllocations);
  return openEditor({parentView, x, y, nativeWindow, mayActivate}, std::move(nativeState));
}

bool Plugin::openEditor(const EditorRequest& request,
                        std::shared_ptr<UI::MainPluginWindowNativeState> nativeState) {
  const InsideUICode inside(*m_codeToken);
  if (!m_canvas) {
    makeCanvas();
    tellOfResourceOverride();
    connectAnalyticsCommands();
    reportEditorOpening();
    m_context->Hook2(m_canvas.get());
    // While the user was reading, the host may have asked again.
    if (m_editor) return false;
  }
  m_editor = GetPluginFactory().CreateMainWindow(
      *m_canvas, request.parentView, UI::Point{request.x, request.y}, *this, std::move(nativeState));
  if (m_editor && !m_editor->getNativeView()) m_editor.reset();
  if (!m_editor) return false;
  m_editorRequest = request;
  m_editor->open();
  m_editor->setNativeWindowValue(request.nativeWindow);
  m_canvas->setAllowHostWindowActivation(request.mayActivate);
  // A request that another thread made while the last editor went away was lost.
  m_editorRefreshOutstanding = false;
  m_editorView = m_editor->getNativeView();
  m_editor->notifyOpened();
  return true;
}

void Plugin::makeCanvas() {
  UI::installDefaultWidgets();
  UI::Native::installPlatformSupport();
  UI::installAccessibility();
  UI::InstallDesignTools();
  const PluginDefinition& product = GetDefinition();
  Platform::setUsualPanelTitle(product.GetProductName().CStr());
  TestAutomation::Start(String("PLG:%1").Arg(product.GetProductName()));
  m_canvas = std::make_unique<UI::Canvas>(product.GetProductName(), product.GetVersionNumber(), 0, String(),
                                          "UI/Layout", UI::Canvas::Options{true, GetProductDataFolder()});
  m_canvas->setUICodeToken(m_codeToken);
}

/// Whoever has forgotten the setting would look for faults in the wrong place.
void Plugin::tellOfResourceOverride() {
  m_resourceOverridePath.Reload();  // another instance may have changed it
  const String folder = m_resourceOverridePath.Get();
  if (folder.IsEmpty()) return;
  UI::Native::showMessageBox(
      "Resource Directory",
      String("The resource directory is overridden, so resources will be loaded from \"") + folder +
          "\" rather than from the resource bundle. To clear this, type \"resourcedir\" with no additional "
          "arguments into the plugin console, and press enter.",
      UI::Native::kInformationStyle);
}

void Plugin::closeEditor(bool saveRememberedParams) {
  if (!m_editor) return;
  const InsideUICode inside(*m_codeToken);
  if (saveRememberedParams) writeRememberedParams();
  destroyEditor();
  endOpenGestures();
  GetDSPSet().RunUICommands();
  cancelTrackedCommands();
}

void Plugin::destroyEditor() {
  m_editorView = nullptr;
  m_editor.reset();
  m_editorRefreshOutstanding = false;
  m_editorRecreationPending = false;
  m_keptElements.clear();
}

/// What is still under way must not complete into widgets that are gone.
void Plugin::cancelTrackedCommands() {
  Atomic::ScopedLock lock(m_commandsLock);
  for (const auto& [command, element] : m_commands) {
    command->Cancel();
    element->CancelCommand(command);
  }
}

// ---- Around a rebuild of the engine ----

void Plugin::prepareEditorForRebuild() {
  if (!m_editor) return;
  m_editorRecreationPending = true;
  cancelTrackedCommands();
  if (!m_keptElements.empty()) return;
  // The widgets refer to the parameters of these elements until the main thread replaces them.
  for (const auto& [name, element] : GetDSPSet().GetElements()) m_keptElements.push_back(element);
}

void Plugin::recreateEditor() {
  m_editorRecreationPending = false;
  if (!m_editor) return;
  const InsideUICode inside(*m_codeToken);
  EditorRequest request = m_editorRequest;
  request.nativeWindow = m_editor->getNativeWindowValue();
  request.mayActivate = m_canvas->allowsHostWindowActivation();
  const UI::Point origin = m_editor->getFrameOrigin();
  std::shared_ptr<UI::MainPluginWindowNativeState> nativeState = m_editor->getNativeState();
  closeEditor(false);
  if (openEditor(request, std::move(nativeState))) m_editor->setFrameOrigin(origin);
}

// ---- Events for the editor, from any thread ----

void Plugin::requestEditorRefresh() {
  if (m_editorView && !m_editorRefreshOutstanding.exchange(true)) postEditorEvent(UI::kEditorEventRefresh, 0);
}

void Plugin::postEditorEvent(uint32_t code, uint64_t data) {
  if (void* const view = m_editorView)
    UI::Native::PlatformSupport::postCustomEvent(view, 0, UI::kEditorEventId, code,
                                                 reinterpret_cast<void*>(data));
}

// ---- What the host does with an open editor ----

void Plugin::editorSubCommand2() {
  if (m_editor) m_editor->editorCommand2();
}

void Plugin::editorSubCommand3() {
  if (m_editor) m_editor->editorCommand3();
}

void Plugin::syncEditorGeometry() {
  if (!m_editor) return;
  UI::Frame* const frame = m_editor->getFrame();
  frame->paintRectNow(UI::Rect::fromShortRect(UI::Rect::toShortRect(frame->getViewRect())));
}

bool Plugin::getEditorState() {
  return !m_editor || m_editor->isEditorOpen();
}

uint64_t Plugin::getEditorValue() {
  return reinterpret_cast<uint64_t>(m_editorView.load());
}

void Plugin::setEditorOrigin(int32_t x, int32_t y) {
  if (m_editor) m_editor->setFrameOrigin(UI::Point{x, y});
}

void Plugin::resizeEditor(uint32_t width, uint32_t height) {
  if (m_editor) m_editor->setEditorSize(UI::Size{static_cast<int32_t>(width), static_cast<int32_t>(height)});
}

uint32_t Plugin::editorEvent(PluginKeyEventRecord& record) {
  record.handled = m_editor && m_editor->getFrame()->keyEvent(record.kind, record.keyCode,
                                                              static_cast<char>(record.character),
                                                              record.modifiers & 0xFF, record.flag != 0);
  return kPluginDone;
}

uint32_t Plugin::editorEvent2(PluginMouseEventRecord& record) {
  record.handled = 0;
  if (!m_editor) return kPluginDone;
  UI::Frame* const frame = m_editor->getFrame();
  const UI::Point point = record.useCurrentPosition
                              ? UI::Native::PlatformSupport::getMouseLocationInView(frame)
                              : UI::Point{record.x, record.y};
  record.handled =
      frame->mouseEvent(record.kind, point, record.flags, static_cast<int32_t>(record.wheelDelta));
  return kPluginDone;
}

void Plugin::editorWindowQuery(PluginEditorWindowQueryRecord& record) {
  record.result = 0;
}
