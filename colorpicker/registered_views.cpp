#include "colorpicker/registered_views.h"

#include "colorpicker/color_button.h"
#include "colorpicker/color_slider.h"
#include "framework/application/views/view_factory.h"

static SubClassFactory<FWView, ColorButton> colorButton(ColorButton::kClassName);
static SubClassFactory<FWView, ColorSlider> colorSlider(ColorSlider::kClassName);

// Whoever calls it makes the linker keep the factories above.
void FWInstallColorControls() {}
