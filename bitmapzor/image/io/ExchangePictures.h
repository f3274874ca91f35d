#pragma once

class CPictureHooks;

/// What `InitBitmapZor` installs.
CPictureHooks& GetExchangePictures();
