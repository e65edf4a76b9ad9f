#pragma once

#include <cstdint>

// The ids of all photo effects. Their records, where they have any, are in the `records.h` of their folders, and bear
// the same name: `MIPBlurParam` for `kEffectBlur`. Those with another name say whose they are.

// --- Two pictures in one
inline constexpr uint32_t kEffectMergePicture = 0x1100;  // lays a second picture over the first
inline constexpr uint32_t kEffectMergeColor = 0x1200;    // lays a colour over it

// --- A table for each channel. Those that follow each other in a list cost no more than one
inline constexpr uint32_t kEffectBrightnessContrast = 0x1300;
inline constexpr uint32_t kEffectNegative = 0x1800;
inline constexpr uint32_t kEffectChannelScale = 0x1F00;  // more or less of each colour
inline constexpr uint32_t kEffectFold = 0x2100;          // the darker half becomes the negative of the lighter one
inline constexpr uint32_t kEffectPosterize = 0x2D00;     // few levels
inline constexpr uint32_t kEffectLighten = 0x3000;
inline constexpr uint32_t kEffectWarm = 0x4800;
inline constexpr uint32_t kEffectCool = 0x4900;
inline constexpr uint32_t kEffectChannelCurves = 0x5000;
inline constexpr uint32_t kEffectChannelGains = 0x7600;

// --- Tone curves
inline constexpr uint32_t kEffectHighlights = 0x4A00;  // and shadows
inline constexpr uint32_t kEffectLevels = 0x6F00;
inline constexpr uint32_t kEffectCurve = 0x7000;
inline constexpr uint32_t kEffectNewBrightnessContrast = 0x7100;
inline constexpr uint32_t kEffectExposure = 0x7200;
inline constexpr uint32_t kEffectTonalRanges = 0x7500;

// --- Shades of one colour, or of few
inline constexpr uint32_t kEffectGray = 0x1700;
inline constexpr uint32_t kEffectSepia = 0x1900;
inline constexpr uint32_t kEffectOldPhoto = 0x2700;
inline constexpr uint32_t kEffectGrayNegative = 0x2800;
inline constexpr uint32_t kEffectMoonlight = 0x2F00;
inline constexpr uint32_t kEffectFireLight = 0x3D00;
inline constexpr uint32_t kEffectWave = 0x4E00;  // green over a curve of four waves
inline constexpr uint32_t kEffectSingleColor = 0x5800;

// --- Hue and saturation
inline constexpr uint32_t kEffectHueSaturation = 0x1400;
inline constexpr uint32_t kEffectVivid = 0x2E00;
inline constexpr uint32_t kEffectTint = 0x3300;
inline constexpr uint32_t kEffectInvertedTint = 0x3C00;
inline constexpr uint32_t kEffectPartialColor = 0x5D00;  // all but chosen colours become grey
inline constexpr uint32_t kEffectSaturation = 0x7300;
inline constexpr uint32_t kEffectHslColor = 0x7700;           // changes one range of hues
inline constexpr uint32_t kEffectSplitTone = 0x7800;          // lights and shadows in colours of their own
inline constexpr uint32_t kEffectNaturalSaturation = 0x7900;  // as the eye sees it

// --- By a pixel's place
inline constexpr uint32_t kEffectDither = 0x2000;
inline constexpr uint32_t kEffectNoise = 0x2600;
inline constexpr uint32_t kEffectSpotlight = 0x2B00;
inline constexpr uint32_t kEffectGlow = 0x3400;
inline constexpr uint32_t kEffectSurface = 0x3700;  // printed on a relief
inline constexpr uint32_t kEffectGrid = 0x3800;
inline constexpr uint32_t kEffectSurface2 = 0x3900;   // the same
inline constexpr uint32_t kEffectFocalGray = 0x4C00;  // colour around one point only
inline constexpr uint32_t kEffectStrokes = 0x4F00;
inline constexpr uint32_t kEffectThresholdScreen = 0x5600;  // black and white dots
inline constexpr uint32_t kEffectColorGradient = 0x6700;

// --- Looks of old films, cameras and prints
inline constexpr uint32_t kEffectToyCamera = 0x5100;
inline constexpr uint32_t kEffectInstantPhoto = 0x5B00;
inline constexpr uint32_t kEffectNostalgic = 0x5E00;
inline constexpr uint32_t kEffectVintage = 0x5F00;
inline constexpr uint32_t kEffectDeepBlackAndWhite = 0x6000;
inline constexpr uint32_t kEffectColdBlue = 0x6100;
inline constexpr uint32_t kEffectGothic = 0x6200;
inline constexpr uint32_t kEffectPurple = 0x6300;
inline constexpr uint32_t kEffectVintageBlackAndWhite = 0x6400;
inline constexpr uint32_t kEffectPop = 0x6800;
inline constexpr uint32_t kEffectSunny = 0x6900;
inline constexpr uint32_t kEffectCurveBrightness = 0x6A00;
inline constexpr uint32_t kEffectSunset = 0x6C00;
inline constexpr uint32_t kEffectReversalFilm = 0x6E00;

// --- By the pixels around
inline constexpr uint32_t kEffectSharpen = 0x1A00;
inline constexpr uint32_t kEffectBlur = 0x1B00;
inline constexpr uint32_t kEffectDespeckle = 0x1C00;
inline constexpr uint32_t kEffectEmboss = 0x1D00;
inline constexpr uint32_t kEffectEdgeSketch = 0x1E00;
inline constexpr uint32_t kEffectOilPaint = 0x2200;
inline constexpr uint32_t kEffectInk = 0x2C00;
inline constexpr uint32_t kEffectFocus = 0x3100;  // blurs all but a circle
inline constexpr uint32_t kEffectCartoon = 0x3500;
inline constexpr uint32_t kEffectWatercolor = 0x3F00;
inline constexpr uint32_t kEffectHighlightGlow = 0x5300;
inline constexpr uint32_t kEffectMiniature = 0x5C00;  // blurs all but a strip or an ellipse
inline constexpr uint32_t kEffectPencilSketch = 0x6B00;
inline constexpr uint32_t kEffectNewEmboss = 0x6D00;
inline constexpr uint32_t kEffectDefinition = 0x7400;  // local contrast
inline constexpr uint32_t kEffectNewCartoon = 0x7A00;

// --- Pixels that move
inline constexpr uint32_t kEffectWarping = 0x2500;
inline constexpr uint32_t kEffectMirror = 0x2A00;
inline constexpr uint32_t kEffectMosaic = 0x4200;
inline constexpr uint32_t kEffectStraighten = 0x4400;
inline constexpr uint32_t kEffectJitter = 0x5200;
inline constexpr uint32_t kEffectKaleidoscope = 0x5900;
inline constexpr uint32_t kEffectFisheye = 0x5A00;
inline constexpr uint32_t kEffectMagnifier = 0x6500;
inline constexpr uint32_t kEffectFourColorPoster = 0x6600;
inline constexpr uint32_t kEffectBlockMosaic = 0x7B00;

// --- Corrections. Their records come from measurements: `auto/auto.h` and `corrections/noise_profile.h`
inline constexpr uint32_t kEffectStretchChannels = 0x1600;  // each channel by itself
inline constexpr uint32_t kEffectStretch = 0x4500;
inline constexpr uint32_t kEffectAutoColor = 0x4600;
inline constexpr uint32_t kEffectAutoExposure = 0x4700;
inline constexpr uint32_t kEffectWhiteBalance = 0x4B00;
inline constexpr uint32_t kEffectDynamicLighting = 0x4D00;
inline constexpr uint32_t kEffectAutoFix = 0x5400;
inline constexpr uint32_t kEffectAutoBrightness = 0x5500;
inline constexpr uint32_t kEffectDenoise = 0x5700;
