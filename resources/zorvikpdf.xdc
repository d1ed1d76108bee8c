<?xml version="1.0" encoding="UTF-8"?>
<!-- The device for which XFA forms are rendered: the pages of a PDF document. -->
<xdp:xdp xmlns:xdp="http://ns.adobe.com/xdp/">
  <xdc xmlns="http://www.xfa.org/schema/xdc/1.0/" name="PDF">
    <deviceInfo>
      <option name="language">PDF</option>
      <option name="supportsFontEmbedding">1</option>
      <option name="supportsFontSubsetting">1</option>
      <option name="supportsFontLinking">1</option>
      <option name="strokeTypeMultiplier">1</option>

      <!-- Drivers divide by these sizes, and stop reading at a name that they don't know. -->
      <deviceUnits name="general" hSize="1pt" vSize="1pt" fracDigits="3"/>
      <deviceUnits name="pageDimensions" hSize="1pt" vSize="1pt" fracDigits="3"/>
      <deviceUnits name="linePlacement" hSize="1pt" vSize="1pt" fracDigits="3"/>
      <deviceUnits name="lineDimensions" hSize="1pt" vSize="1pt" fracDigits="3"/>
      <deviceUnits name="lineThickness" hSize="1pt" vSize="1pt" fracDigits="3"/>
      <deviceUnits name="graphicPlacement" hSize="1pt" vSize="1pt" fracDigits="3"/>
      <deviceUnits name="graphicDimensions" hSize="1pt" vSize="1pt" fracDigits="3"/>
      <deviceUnits name="textPlacement" hSize="1pt" vSize="1pt" fracDigits="3"/>
      <deviceUnits name="fontSize" hSize="1pt" vSize="1pt" fracDigits="3"/>
      <deviceUnits name="arcPlacement" hSize="1pt" vSize="1pt" fracDigits="3"/>
      <deviceUnits name="arcDimensions" hSize="1pt" vSize="1pt" fracDigits="3"/>
      <deviceUnits name="rectanglePlacement" hSize="1pt" vSize="1pt" fracDigits="3"/>
      <deviceUnits name="rectangleDimensions" hSize="1pt" vSize="1pt" fracDigits="3"/>
      <deviceUnits name="color" hSize="1pt" vSize="1pt" fracDigits="3"/>

      <!-- Dashes and gaps in turn, in widths of the line. -->
      <lineStyle name="dashed">4 2</lineStyle>
      <lineStyle name="dotted">1 2</lineStyle>
      <lineStyle name="dashDot">3 2 1 2</lineStyle>
      <lineStyle name="dashDotDot">3 2 1 2 1 2</lineStyle>

      <supportedEncodings>
        <encoding>ISO-8859-1</encoding>
        <encoding>ISO-8859-2</encoding>
        <encoding>ISO-8859-5</encoding>
        <encoding>ISO-8859-6</encoding>
        <encoding>ISO-8859-7</encoding>
        <encoding>ISO-8859-8</encoding>
        <encoding>ISO-8859-9</encoding>
        <encoding>Shift-JIS</encoding>
        <encoding>JIS2004</encoding>
        <encoding>KSC-5601</encoding>
        <encoding>BIG-5</encoding>
        <encoding>HKSCS-BIG5</encoding>
        <encoding>GBK</encoding>
        <encoding>fontSpecific</encoding>
        <encoding>UTF-16</encoding>
      </supportedEncodings>
      <supportedTechnologies>
        <technology>Type1</technology>
        <technology>TrueType</technology>
        <technology>CID</technology>
      </supportedTechnologies>

      <!-- Values are validated by these. A length may be with or without the check digit, and
           "[F1]" is a code of Code 128. Forms spell the five-digit ZIP code in two ways. -->
      <barcodes>
        <barcodeDefinition type="code3Of9" support="software"
            validDataChars="0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz-. $/+%"/>
        <barcodeDefinition type="codabar" support="software"
            validDataChars="0123456789-$:/.+abcdABCDtnTN*eE"/>
        <barcodeDefinition type="code2Of5Industrial" support="software"
            validDataChars="0123456789"/>
        <barcodeDefinition type="code2Of5Interleaved" support="software"
            validDataChars="0123456789"/>
        <barcodeDefinition type="code2Of5Matrix" support="software"
            validDataChars="0123456789"/>
        <barcodeDefinition type="code128" support="software"
            validDataChars="&#9;&#10;&#13; !&quot;#$%&amp;'()*+,-./0123456789:;&lt;=&gt;?@ABCDEFGHIJKLMNOPQRSTUVWXYZ[\]^_`abcdefghijklmnopqrstuvwxyz{|}~"/>
        <barcodeDefinition type="code128A" support="software"
            validDataChars="&#9;&#10;&#13; !&quot;#$%&amp;'()*+,-./0123456789:;&lt;=&gt;?@ABCDEFGHIJKLMNOPQRSTUVWXYZ[\]^_"/>
        <barcodeDefinition type="code128B" support="software"
            validDataChars="&#9;&#10;&#13; !&quot;#$%&amp;'()*+,-./0123456789:;&lt;=&gt;?@ABCDEFGHIJKLMNOPQRSTUVWXYZ[\]^_`abcdefghijklmnopqrstuvwxyz{|}~"/>
        <barcodeDefinition type="code128C" support="software"
            validDataChars="0123456789[F]"/>
        <barcodeDefinition type="code128SSCC" support="software" dataLength="17-20"
            validDataChars="0123456789"/>
        <barcodeDefinition type="ean8" support="software" dataLength="7-8"
            validDataChars="0123456789"/>
        <barcodeDefinition type="ean13" support="software" dataLength="12-13"
            validDataChars="0123456789"/>
        <barcodeDefinition type="upcA" support="software" dataLength="11-12"
            validDataChars="0123456789"/>
        <barcodeDefinition type="postUS5Zip" support="software" dataLength="5"
            validDataChars="0123456789"/>
        <barcodeDefinition type="postUS5ZIP" support="software" dataLength="5"
            validDataChars="0123456789"/>
        <barcodeDefinition type="postUSStandard" support="software" dataLength="9"
            validDataChars="0123456789"/>
        <barcodeDefinition type="postUSDPBC" support="software" dataLength="11"
            validDataChars="0123456789"/>
        <barcodeDefinition type="postUSImb" support="software" dataLength="20,25,29,31"
            validDataChars="0123456789"/>
        <barcodeDefinition type="postUKRM4SCC" support="software"
            validDataChars="0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ"/>
        <barcodeDefinition type="postAUSStandard" support="software" dataLength="8"
            validDataChars="0123456789"/>
        <barcodeDefinition type="postAUSCust2" support="software" dataLength="8-16"
            validDataChars="0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz #"/>
        <barcodeDefinition type="postAUSCust3" support="software" dataLength="8-23"
            validDataChars="0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz #"/>
        <barcodeDefinition type="postAUSReplyPaid" support="software" dataLength="8"
            validDataChars="0123456789"/>
        <barcodeDefinition type="postJapan" support="software" dataLength="7-22"
            validDataChars="0123456789-ABCDEFGHIJKLMNOPQRSTUVWXYZ"/>
      </barcodes>
    </deviceInfo>
  </xdc>
</xdp:xdp>
