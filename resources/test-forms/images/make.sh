#!/bin/sh
# With ImageMagick. `identify` finds each "sized" picture to be 2 by 0.5 inches.
cd "$(dirname "$0")"
plain="-depth 8 -define png:exclude-chunks=date,time"
for type in png jpg tif bmp; do
    convert -size 200x75 xc:red -units PixelsPerInch -density 100x150 -colors 1 -compress lzw $plain sized.$type
    identify -units PixelsPerInch -format '%f %[fx:w/resolution.x] %[fx:h/resolution.y]\n' sized.$type
done
convert -size 3x2 xc:lime $plain PNG24:lime.png
convert -size 3x2 xc:blue $plain PNG8:blue.png
convert -size 3x2 'xc:#00000080' $plain PNG32:shade.png
