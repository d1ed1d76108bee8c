<?xml version="1.0" encoding="UTF-8"?>
<!-- Makes XML data of the fields of XFDF. A field's name is no XML name, so it stands in "original".
     A value is an element with text alone: anything else would be loaded as a group. -->
<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform"
    xmlns:xfdf="http://ns.adobe.com/xfdf/">
  <xsl:output method="xml" encoding="UTF-8"/>

  <xsl:template match="/">
    <fields>
      <xsl:apply-templates select="*/*[local-name() = 'fields']/*[local-name() = 'field']"/>
    </fields>
  </xsl:template>

  <xsl:template match="*">
    <xsl:variable name="kids" select="*[local-name() = 'field']"/>
    <xsl:variable name="values" select="*[local-name() = 'value']"/>
    <xsl:variable name="rich" select="*[local-name() = 'value-richtext']"/>
    <xsl:if test="$values or $rich or not($kids)">
      <field xfdf:original="{@name}">
        <xsl:choose>
          <xsl:when test="$rich and not($values[. != ''])">
            <xsl:apply-templates select="$rich" mode="plain"/>
          </xsl:when>
          <xsl:otherwise>
            <xsl:for-each select="$values">
              <xsl:if test="position() > 1">,</xsl:if>
              <xsl:value-of select="."/>
            </xsl:for-each>
          </xsl:otherwise>
        </xsl:choose>
      </field>
    </xsl:if>
    <xsl:if test="$kids">
      <group xfdf:original="{@name}"><xsl:apply-templates select="$kids"/></group>
    </xsl:if>
  </xsl:template>

  <!-- Rich text. Blanks around its body and between its paragraphs are layout. -->
  <xsl:template match="*[local-name() = 'p' or local-name() = 'div' or local-name() = 'li']"
      mode="plain">
    <xsl:if test="preceding-sibling::*[1]"><xsl:text>&#13;</xsl:text></xsl:if>
    <xsl:apply-templates mode="plain"/>
  </xsl:template>
  <!-- Blanks and tabs that somebody has typed, written so that all of them stay. -->
  <xsl:template match="*[contains(@style, 'xfa-spacerun:yes')]" mode="plain">
    <xsl:value-of select="translate(., '&#160;', ' ')"/>
  </xsl:template>
  <xsl:template match="*[contains(@style, 'xfa-tab-count:')]" mode="plain">
    <xsl:value-of select="substring('&#9;&#9;&#9;&#9;&#9;&#9;&#9;&#9;&#9;&#9;&#9;&#9;&#9;&#9;&#9;&#9;', 1,
        substring-before(concat(substring-after(@style, 'xfa-tab-count:'), ';'), ';'))"/>
  </xsl:template>
  <xsl:template match="*[local-name() = 'br']" mode="plain"><xsl:text>&#13;</xsl:text></xsl:template>
  <xsl:template mode="plain" match="text()[not(normalize-space())][
      (preceding-sibling::*[1] | following-sibling::*[1])[local-name() = 'p' or local-name() = 'body']]"/>
</xsl:stylesheet>
