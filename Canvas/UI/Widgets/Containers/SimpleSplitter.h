#pragma once

#include "Canvas/UI/Widgets/Containers/Splitter.h"

namespace UI {

/// The splitter in its default look: a grey bar.
class SimpleSplitter : public Splitter {
 public:
  using Splitter::Splitter;

  void draw(DrawContext& context) override;
};

}  // namespace UI
